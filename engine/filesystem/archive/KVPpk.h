#pragma once

#include "engine/filesystem/archive/KVPackage.h"

#include <vector>

namespace kivo::filesystem {

// An archive that consists of several files. A small header file contains a hash of itself and the names of the sub
// files. These are next to it, and contain the actual files. If several sub files have the same path, the last one is
// used.
class KVPpk final : public KVPackage {
public:
    std::shared_ptr<KVFile> Open(std::string_view path, bool stream) const override;
    bool Exists(std::string_view path) const override;

    // Not supported, because the sub files are many and large. Logs a warning.
    void EnableCache(bool enable) override;
    bool IsCacheEnabled() const override { return false; }

protected:
    bool DoLoad() override;

private:
    struct Entry {
        int32_t nameHash; // the index is sorted by this as a signed number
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
