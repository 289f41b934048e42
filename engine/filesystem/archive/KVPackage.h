#pragma once

#include "engine/filesystem/archive/ArchiveFile.h"

#include <optional>
#include <string>
#include <string_view>

namespace kivo::filesystem {

// An open archive. Thread-safe after Load.
class KVPackage {
public:
    virtual ~KVPackage() = default;

    // Reads the index. If the file is not a valid archive of this type, logs one error and returns false.
    bool Load(std::shared_ptr<KVRealFile> file);

    // Returns null if the archive does not contain the file. If the file is damaged, also logs one error. With
    // `stream`, uncompressed files are read from the archive when needed.
    virtual std::shared_ptr<KVFile> Open(std::string_view path, bool stream) const = 0;
    virtual bool Exists(std::string_view path) const = 0;

    // Loads the archive into memory.
    virtual void EnableCache(bool enable) { archive_->KeepInMemory(enable); }
    virtual bool IsCacheEnabled() const { return archive_->IsKeptInMemory(); }

protected:
    virtual bool DoLoad() = 0;
    const ArchiveFile &GetArchive() const { return *archive_; }

private:
    std::optional<ArchiveFile> archive_; // set by Load
};

} // namespace kivo::filesystem
