#pragma once

#include "engine/filesystem/archive/KVPackage.h"

#include <vector>

namespace kivo::filesystem {

// An archive of uncompressed files. It contains, with little-endian numbers: "PFDW", the number of files, and the
// offset of the index. Then the files follow. The index is sorted by the hash of the path.
class KVWdf final : public KVPackage {
public:
    std::shared_ptr<KVFile> Open(std::string_view path, bool stream) const override;
    bool Exists(std::string_view path) const override;

protected:
    bool DoLoad() override;

private:
    struct Entry {
        uint32_t nameHash;
        uint32_t offset; // from the start of the file
        uint32_t size;
    };
    bool ReadIndex();

    std::vector<Entry> index_;
};

} // namespace kivo::filesystem
