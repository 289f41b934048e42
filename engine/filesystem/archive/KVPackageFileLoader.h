#pragma once

#include "engine/common/module/Published.h"
#include "engine/filesystem/KVFileLoader.h"
#include "engine/filesystem/KVFileLoaderCreator.h"

namespace kivo::filesystem {

class KVPackage;

// A kind of archive. Its tag is also the extension of its files.
struct PackageKind {
    const char *tag;
    std::shared_ptr<KVPackage> (*create)();
};

// Serves the archives of one kind as if each was unpacked where it lies: town.kpk in the folder maps of the root holds
// the files of maps\town. The archive beside the root that is named like it holds files of the root itself, and depth
// says how many levels of folders below the root are searched for more. Shorter paths to an archive are asked first.
class KVPackageFileLoader final : public KVFileLoader {
public:
    explicit KVPackageFileLoader(const PackageKind &kind) : kind_(kind) {}

    std::shared_ptr<KVFile> Open(const std::string &path, bool stream) override;
    bool Exists(const std::string &path) override;
    int64_t GetLastWriteTime(const std::string &) override { return -1; } // members have no times
    void Reload() override;
    void Unload() override;
    bool ReloadArchive(const std::string &path) override;
    bool UnloadArchive(const std::string &path) override;
    void EnableCache(const std::string &packagePath, bool enable) override;

protected:
    // Accepts every root, also one without archives.
    bool DoInit(const std::shared_ptr<KVRealFileOpener> &opener, std::string &root, int32_t depth) override;

private:
    struct Mounts;
    std::shared_ptr<const Mounts> FindMounts(const KVRealFileOpener &opener, const std::string &root,
                                             int32_t depth) const;
    bool HasArchive(const std::string &path) const;
    bool IsAt(const std::string &mountPath, const std::string &path) const;
    template <class Ask>
    auto AskPackages(const std::string &path, Ask ask) const;

    const PackageKind &kind_;
    common::Published<const Mounts> mounts_;
};

class KVPackageLoaderCreator final : public KVFileLoaderCreator {
public:
    explicit KVPackageLoaderCreator(const PackageKind &kind) : kind_(kind) {}
    std::string GetTag() const override { return kind_.tag; }
    std::shared_ptr<KVFileLoader> Create() const override { return std::make_shared<KVPackageFileLoader>(kind_); }

private:
    const PackageKind &kind_;
};

} // namespace kivo::filesystem
