#pragma once

#include "engine/common/module/Published.h"
#include "engine/filesystem/KVFileLoader.h"
#include "engine/filesystem/KVFileLoaderCreator.h"

namespace kivo::filesystem {

class KVPackage;

// A type of archive. Its tag is also its file extension.
struct PackageKind {
    const char *tag;
    std::shared_ptr<KVPackage> (*create)();
};

// Provides the files in all archives of one type, as if each archive was unpacked in its place: maps\town.kpk contains
// the files in maps\town. An archive next to the root that has the root's name contains files of the root itself.
// `depth` is the number of folder levels below the root that are searched for more archives. If several archives could
// contain a file, the one with the shortest path is used first.
class KVPackageFileLoader final : public KVFileLoader {
public:
    explicit KVPackageFileLoader(const PackageKind &kind) : kind_(kind) {}

    std::shared_ptr<KVFile> Open(const std::string &path, bool stream) override;
    bool Exists(const std::string &path) override;
    int64_t GetLastWriteTime(const std::string &) override { return -1; } // archives do not store file times
    void Reload() override;
    void Unload() override;
    bool ReloadArchive(const std::string &path) override;
    bool UnloadArchive(const std::string &path) override;
    void EnableCache(const std::string &packagePath, bool enable) override;

protected:
    // Accepts any root, even without archives.
    bool DoInit(const std::shared_ptr<KVRealFileOpener> &opener, std::string &root, int32_t depth) override;

private:
    struct Mounts;
    std::shared_ptr<const Mounts> FindMounts(const KVRealFileOpener &opener, const std::string &root,
                                             int32_t depth) const;
    bool HasArchive(const std::string &path) const;
    bool IsAt(const std::string &mountPath, const std::string &path) const;
    template <class Find>
    auto FindInPackages(const std::string &path, Find find) const;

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
