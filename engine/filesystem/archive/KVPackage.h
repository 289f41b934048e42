#pragma once

#include "engine/filesystem/archive/ArchiveFile.h"

#include <optional>
#include <string>
#include <string_view>

namespace kivo::filesystem {

// One open archive. Its index is fixed by Load; afterwards any thread may call.
class KVPackage {
public:
    virtual ~KVPackage() = default;

    // Reads the index. False, with one error line, when the file is no sound archive of the kind.
    bool Load(std::shared_ptr<KVRealFile> file);

    // Empty when the archive does not hold the path, or when the member is damaged, with one error line. With `stream`
    // a member that lies unpacked in the archive is read from there on demand.
    virtual std::shared_ptr<KVFile> Open(std::string_view path, bool stream) const = 0;
    virtual bool Exists(std::string_view path) const = 0;

    // Holds the archive's file in memory.
    virtual void EnableCache(bool enable) { archive_->HoldInMemory(enable); }
    virtual bool IsCacheEnabled() const { return archive_->IsHeldInMemory(); }

protected:
    virtual bool DoLoad() = 0;
    const ArchiveFile &GetArchive() const { return *archive_; }

private:
    std::optional<ArchiveFile> archive_; // set by Load
};

} // namespace kivo::filesystem
