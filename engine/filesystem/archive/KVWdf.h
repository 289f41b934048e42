#pragma once

#include "engine/filesystem/archive/KVPackage.h"

#include <vector>

namespace kivo::filesystem {

// An archive of unpacked members, numbers little-endian: "PFDW", the number of members and the offset of the index;
// then the members; the index is ordered by the hash of the members' paths.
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
