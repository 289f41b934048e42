#pragma once

#include "engine/filesystem/archive/KVPackage.h"

#include <vector>

namespace kivo::filesystem {

// An archive in several files: a small head that is checked against a hash of itself and names the sub files, which lie
// beside it and hold the members. What a later sub file holds replaces the same path of an earlier one.
class KVPpk final : public KVPackage {
public:
    std::shared_ptr<KVFile> Open(std::string_view path, bool stream) const override;
    bool Exists(std::string_view path) const override;

    // The members' files are many and large: refused with a warning.
    void EnableCache(bool enable) override;
    bool IsCacheEnabled() const override { return false; }

protected:
    bool DoLoad() override;

private:
    struct Entry {
        int32_t nameHash; // the index is ordered by it as a signed number
        uint32_t offset;  // within the sub file
        uint32_t packedSize;
        uint32_t size;
        const ArchiveFile *file;
    };
    bool OpenSubFiles();
    bool ReadIndex();

    std::vector<std::unique_ptr<ArchiveFile>> subFiles_;
    std::vector<Entry> index_;
};

} // namespace kivo::filesystem
