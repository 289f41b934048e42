#pragma once

#include "engine/filesystem/PathHash.h"
#include "engine/filesystem/archive/KVPackage.h"

#include <map>
#include <string>
#include <unordered_map>

namespace kivo::filesystem {

// A zip archive, as far as games are packed with it: the members are found by the headers in front of them, from the
// start of the file on. Empty members are not found. What was packed as a stream has each member's size behind it: such
// sizes come from the directory at the end of the file.
class KVZip final : public KVPackage {
public:
    std::shared_ptr<KVFile> Open(std::string_view path, bool stream) const override;
    bool Exists(std::string_view path) const override;

protected:
    bool DoLoad() override;

private:
    struct Entry {
        uint32_t offset; // of the data
        uint32_t packedSize;
        uint32_t size;
        uint16_t method;
        uint16_t flags;
    };
    struct Sizes {
        uint32_t packed, unpacked;
    };
    using Directory = std::map<uint64_t, Sizes>; // by where a member's header stands
    Directory ReadDirectory() const;
    // The position of the next header; 0 when there is nothing further to find. Fills the directory when it needs it.
    uint64_t ReadMember(uint64_t position, Directory &directory);

    // By the path in the form in which it is asked for, with '\'.
    std::unordered_map<std::string, Entry, PathHash, std::equal_to<>> index_;
};

} // namespace kivo::filesystem
