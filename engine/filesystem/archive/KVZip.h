#pragma once

#include "engine/filesystem/PathHash.h"
#include "engine/filesystem/archive/KVPackage.h"

#include <map>
#include <string>
#include <unordered_map>

namespace kivo::filesystem {

// A zip archive, with the features that game packages need. Files are found by their local headers, starting at the
// beginning of the archive. Empty files are not found. If a zip was created as a stream, the sizes come after the data.
// In this case, they are read from the directory at the end.
class KVZip final : public KVPackage {
public:
    std::shared_ptr<KVFile> Open(std::string_view path, bool stream) const override;
    bool Exists(std::string_view path) const override;

protected:
    bool DoLoad() override;

private:
    struct Entry {
        uint32_t offset; // of the file's data
        uint32_t packedSize;
        uint32_t size;
        uint16_t method;
        uint16_t flags;
    };
    struct Sizes {
        uint32_t packed, unpacked;
    };
    using Directory = std::map<uint64_t, Sizes>; // by the position of the file's header
    Directory ReadDirectory() const;
    // Returns the position of the next header, or 0 if there are no more. Reads the directory if it is needed.
    uint64_t ReadMember(uint64_t position, Directory &directory);

    // The keys are paths with '\', as they are requested.
    std::unordered_map<std::string, Entry, PathHash, std::equal_to<>> index_;
};

} // namespace kivo::filesystem
