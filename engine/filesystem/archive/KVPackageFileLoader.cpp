/*
 * Maps requested paths to the archives below a root and passes the rest of each path on to the
 * package. FindMounts searches the disk and builds a complete table, which is then published in
 * mounts_. A published table is not modified: Reload, Unload and UnloadArchive replace it, while
 * lookups fetch it once and keep that one until they are done. A null table means that nothing is
 * mounted.
 */
#include "engine/filesystem/archive/KVPackageFileLoader.h"

#include "engine/filesystem/FileSystemLog.h"
#include "engine/filesystem/KVFile.h"
#include "engine/filesystem/KVRealFileOpener.h"
#include "engine/filesystem/PathHash.h"
#include "engine/filesystem/PathRules.h"
#include "engine/filesystem/archive/KVPackage.h"
#include "platform/Files.h"

#include <algorithm>
#include <deque>
#include <type_traits>
#include <unordered_map>

namespace kivo::filesystem {

struct KVPackageFileLoader::Mounts {
    struct Mount {
        std::string archive; // path of the archive file, as listed by the opener
        std::shared_ptr<KVPackage> package;
    };
    // The key is the archive's path below the root, without its extension. If there are several, the first one is used.
    std::unordered_map<std::string, Mount, PathHash, std::equal_to<>> packages;

    void Add(const PackageKind &kind, const KVRealFileOpener &opener, std::string path, const std::string &archive) {
        std::shared_ptr<KVRealFile> file = opener.Open(archive);
        // An archive that cannot be opened or loaded is skipped, so that it does not stop the
        // others from being mounted.
        if (!file) return;
        std::shared_ptr<KVPackage> package = kind.create();
        if (!package->Load(std::move(file))) return;
        // Does not replace a mount with the same key, so the order in which FindMounts adds
        // archives matters.
        packages.try_emplace(std::move(path), Mount{archive, std::move(package)});
        FsLog(0, "Package %s under opener %s is loaded.", archive.c_str(), opener.GetTag().c_str());
    }
};

std::shared_ptr<const KVPackageFileLoader::Mounts>
KVPackageFileLoader::FindMounts(const KVRealFileOpener &opener, const std::string &root, int32_t depth) const {
    auto mounts = std::make_shared<Mounts>();
    std::string extension = std::string(".") + kind_.tag;
    // The root's own archive gets the empty key, which FindInPackages looks up at level 0. For the
    // root C:\g and the tag kpk it is C:\g.kpk. It is tried even if the depth is 0.
    mounts->Add(kind_, opener, "", root + extension);

    struct Folder {
        std::string path;
        int32_t level;
    };
    std::deque<Folder> folders;
    if (depth > 0 && opener.IsDirectory(root)) folders.push_back({root, 1});
    // Goes through the folders level by level. The front is removed only after its entries are
    // handled, and push_back on a deque keeps references to elements valid, so `folder` can be
    // used throughout the body.
    for (; !folders.empty(); folders.pop_front()) {
        const Folder &folder = folders.front();
        for (const std::string &entry : opener.ListDirectory(folder.path)) {
            if (entry.ends_with(extension)) {
                // For the root C:\g and the entry C:\g\maps\town.kpk, this is \maps\town.kpk, and
                // \maps\town is left without the extension. If NormalizePath returns nothing, the
                // archive is not mounted.
                std::string_view below = std::string_view(entry).substr(root.size());
                if (auto path = NormalizePath(below.substr(0, below.size() - extension.size())))
                    mounts->Add(kind_, opener, *path, entry);
            } else if (folder.level < depth && opener.IsDirectory(entry)) {
                // Folders at level `depth` are still listed, but not the folders in them. With a
                // depth of 1, only the root itself is listed.
                folders.push_back({entry, folder.level + 1});
            }
        }
    }
    if (mounts->packages.empty())
        FsLog(0, "No archive is mounted for root %s, depth %d: its own would be %s%s", root.c_str(), depth,
              root.c_str(), extension.c_str());
    return mounts;
}

bool KVPackageFileLoader::DoInit(const std::shared_ptr<KVRealFileOpener> &opener, std::string &root, int32_t depth) {
    root = opener->GetAbsolutePath(root);
    // Without an absolute root there is nothing to search, but the loader still accepts it.
    if (!root.empty()) mounts_.Set(FindMounts(*opener, root, depth));
    return true;
}

void KVPackageFileLoader::Reload() {
    if (!GetRoot().empty()) mounts_.Set(FindMounts(*GetOpener(), GetRoot(), GetDepth()));
}

// Lookups find nothing from here on, until Reload searches the disk again.
void KVPackageFileLoader::Unload() { mounts_.Set(nullptr); }

bool KVPackageFileLoader::HasArchive(const std::string &path) const {
    std::shared_ptr<const Mounts> mounts = mounts_.Get();
    return mounts && std::ranges::any_of(mounts->packages, [&](const auto &mount) { return IsAt(mount.first, path); });
}

// Whether the archive that is mounted at `mountPath` has this absolute path.
bool KVPackageFileLoader::IsAt(const std::string &mountPath, const std::string &path) const {
    // Keys have no extension, so `path` must not have one either. Letter case is ignored: the root
    // C:\g and the key maps\town match c:\G\Maps\town.
    return platform::AreSameNoCase(mountPath.empty() ? GetRoot() : GetRoot() + '\\' + mountPath, path);
}

bool KVPackageFileLoader::ReloadArchive(const std::string &path) {
    const size_t top = GetRoot().size() + 1;
    // Joins the root and the rest of the path again and compares, which tells whether the path
    // really starts with the root. The length is checked first, because substr throws if the start
    // is past the end.
    const bool isBelow = path.size() > top && IsAt(path.substr(top), path);
    // The number of separators is one less than the level of the folder: maps\town has one and
    // needs a depth of at least 2, as in FindMounts.
    if (!isBelow || std::ranges::count(path.substr(top), '\\') >= GetDepth()) return false;
    // Must be asked before Reload replaces the table. This way, an archive that has disappeared
    // from the disk also counts as a change.
    const bool wasThere = HasArchive(path);
    Reload(); // also finds a new archive, with the letter case that it has on disk
    return wasThere || HasArchive(path);
}

bool KVPackageFileLoader::UnloadArchive(const std::string &path) {
    std::shared_ptr<const Mounts> before = mounts_.Get();
    // Works on a copy, because others may still be using the published table. The copy shares the
    // packages, so none is loaded again. If nothing is erased, the copy is dropped.
    auto mounts = before ? std::make_shared<Mounts>(*before) : std::make_shared<Mounts>();
    if (std::erase_if(mounts->packages, [&](const auto &mount) { return IsAt(mount.first, path); }) == 0) return false;
    mounts_.Set(std::move(mounts));
    return true;
}

// Calls find(package, path inside the package) until one returns a result.
template <class Find>
auto KVPackageFileLoader::FindInPackages(const std::string &path, Find find) const {
    // Value-initialized, so the answer is false or null if no package has the file.
    std::invoke_result_t<Find, KVPackage &, std::string_view> result{};
    std::shared_ptr<const Mounts> mounts = mounts_.Get();
    if (!mounts) return result;
    std::string_view whole = path;
    size_t mountEnd = 0; // end of the archive's part of the path
    // For maps\town\a.txt and a depth of 2, this tries the key "" with the whole path, then maps
    // with town\a.txt, then maps\town with a.txt. It stops early when no separator is left.
    for (int32_t level = 0; level <= GetDepth(); ++level) {
        size_t inside = level == 0 ? 0 : mountEnd + 1;
        auto mount = mounts->packages.find(whole.substr(0, mountEnd));
        if (mount != mounts->packages.end()) {
            result = find(*mount->second.package, whole.substr(inside));
            // A package that lacks the file, or fails to open it, does not end the search.
            if (result) break;
        }
        mountEnd = whole.find('\\', inside);
        if (mountEnd == std::string_view::npos) break;
    }
    return result;
}

std::shared_ptr<KVFile> KVPackageFileLoader::Open(const std::string &path, bool stream) {
    auto file =
        FindInPackages(path, [&](KVPackage &package, std::string_view inside) { return package.Open(inside, stream); });
    // The package was given only the part of the path inside it, so the full path is set here.
    if (file) file->SetName(path);
    return file;
}

bool KVPackageFileLoader::Exists(const std::string &path) {
    return FindInPackages(path, [](KVPackage &package, std::string_view inside) { return package.Exists(inside); });
}

void KVPackageFileLoader::EnableCache(const std::string &packagePath, bool enable) {
    std::shared_ptr<const Mounts> mounts = mounts_.Get();
    if (!mounts) return;
    std::string archive = GetOpener()->GetAbsolutePath(packagePath);
    for (const auto &[path, mount] : mounts->packages) {
        // Unlike in IsAt, both paths include the extension, and letter case matters.
        if (mount.archive != archive) continue;
        mount.package->EnableCache(enable);
        // A package can ignore the request, as KVPpk does when asked to enable its cache. Only a
        // change that took effect is logged.
        if (mount.package->IsCacheEnabled() != enable) continue;
        FsLog(0, "Package %s under opener %s %s cache.", archive.c_str(), GetOpener()->GetTag().c_str(),
              enable ? "enable" : "disable");
    }
}

} // namespace kivo::filesystem
