/*
 * Opens files through an ordered list of loaders, with a cache in front of them. Init turns each
 * configuration entry into a loader by looking up its opener and creator by name. Open asks the
 * cache, then the loaders in order, and offers the result to the cache. The reload methods change
 * the loaders first and clear the cache last. Init must finish before other threads use the
 * object, because loaders_ is read without a lock.
 */
#include "engine/filesystem/KVFileSystem.h"

#include "engine/filesystem/FileSystemLog.h"
#include "engine/filesystem/KVFileCache.h"
#include "engine/filesystem/KVFileLoader.h"
#include "engine/filesystem/KVFileLoaderCreatorRegistry.h"
#include "engine/filesystem/KVMemoryFile.h"
#include "engine/filesystem/KVRealFileOpenerRegistry.h"
#include "platform/Files.h"

#include <cmath>

namespace kivo::filesystem {
namespace {

std::shared_ptr<KVFileLoader> MakeLoader(const LoaderEntry &entry) {
    std::shared_ptr<KVRealFileOpener> opener = KVRealFileOpenerRegistry::Instance().Find(entry.opener);
    if (!opener) {
        FsLogWarning("RealFileOpener %s not found!", entry.opener.c_str());
        return {};
    }
    std::shared_ptr<KVFileLoaderCreator> creator = KVFileLoaderCreatorRegistry::Instance().Find(entry.loader);
    if (!creator) {
        FsLogWarning("FileLoaderCreator %s not found!", entry.loader.c_str());
        return {};
    }
    std::shared_ptr<KVFileLoader> loader = creator->CreateLoader(opener, entry.root, entry.depth);
    if (loader) {
        FsLog(0, "Succeeded to create FileLoader, opener %s, loader %s, root %s, depth %d", entry.opener.c_str(),
              entry.loader.c_str(), entry.root.c_str(), entry.depth);
    } else {
        FsLogWarning("Failed to create FileLoader, opener %s, loader %s, root %s, depth %d", entry.opener.c_str(),
                     entry.loader.c_str(), entry.root.c_str(), entry.depth);
    }
    return loader;
}

} // namespace

// The constructor and destructor are defined here because unique_ptr needs the complete
// KVFileCache, which the header only declares.
KVFileSystem::KVFileSystem() : cache_(std::make_unique<KVFileCache>()) {}
KVFileSystem::~KVFileSystem() = default;

bool KVFileSystem::Init(const std::vector<LoaderEntry> &entries) {
    // Becomes true with the first loader, so Init can be called again if no entry worked.
    if (IsInitialised()) {
        FsLogError("KVFileSystem has already been initialized!");
        return false;
    }
    for (const LoaderEntry &entry : entries) {
        // The order of the entries becomes the search order. Skipped entries leave no gap: if the
        // second of three fails, the third gets index 1.
        if (auto loader = MakeLoader(entry)) loaders_.push_back(std::move(loader));
    }
    return IsInitialised();
}

bool KVFileSystem::Exists(const std::string &path) const {
    if (cache_->Find(path)) return true;
    for (const auto &loader : loaders_)
        if (loader->Exists(path)) return true;
    return false;
}

std::shared_ptr<KVFile> KVFileSystem::Open(const std::string &path, bool stream) const {
    // A clone gives each caller its own read position. A cached file is also used if the caller
    // asked for a stream.
    if (std::shared_ptr<KVMemoryFile> cached = cache_->Find(path)) return cached->Clone();
    // Must come before the loaders read anything. If the epoch is 4 here and a Clear makes it 5
    // during the read, Add refuses the file, but the caller still gets it.
    KVFileCache::Epoch epoch = cache_->GetEpoch();
    for (const auto &loader : loaders_) {
        std::shared_ptr<KVFile> file = loader->Open(path, stream);
        if (!file) continue;
        // The cache stores the very object that is returned, so the entry stays locked while the
        // caller keeps it. Add itself turns streams away.
        if (epoch != 0) cache_->Add(path, file, epoch);
        return file;
    }
    return {};
}

int64_t KVFileSystem::GetLastWriteTime(const std::string &path) const {
    for (const auto &loader : loaders_)
        if (loader->Exists(path)) return loader->GetLastWriteTime(path);
    return -1;
}

void KVFileSystem::EnableFileCache(bool on) { cache_->Enable(on); }

bool KVFileSystem::RemoveCacheEntry(const std::string &path) { return cache_->Remove(path); }

void KVFileSystem::RearrangeCache(float minutes, int32_t megabytes) {
    // Rounds toward zero to whole seconds: 0.5 minutes become 30 seconds. Less than one second
    // becomes 0, which Rearrange takes as no age limit, or as five minutes if megabytes is 0 too.
    std::chrono::duration<double> seconds(std::trunc(minutes * 60.0));
    if (cache_->GetEpoch() != 0) cache_->Rearrange(seconds, megabytes);
}

bool KVFileSystem::Change(const std::string &path, void (KVFileLoader::*changeRoot)(),
                          bool (KVFileLoader::*changeArchive)(const std::string &)) {
    bool isKnown = false;
    for (const auto &loader : loaders_) {
        // Computed for each loader, because each may have a different opener.
        const std::string absolute = loader->GetOpener()->GetAbsolutePath(path);
        const bool isRoot = platform::AreSameNoCase(absolute, loader->GetRoot());
        if (isRoot) (loader.get()->*changeRoot)();
        // A loader whose root matches is not asked for an archive. The loop continues after a
        // match, since several loaders can share a root.
        isKnown |= isRoot || (loader.get()->*changeArchive)(absolute);
    }
    return isKnown;
}

bool KVFileSystem::Reload(const std::string &path) {
    const bool isKnown = Change(path, &KVFileLoader::Reload, &KVFileLoader::ReloadArchive);
    // Clearing before the loaders have changed would let another thread read an old file in the
    // new epoch and cache it.
    cache_->Clear();
    return isKnown;
}

bool KVFileSystem::Unload(const std::string &path) {
    return Change(path, &KVFileLoader::Unload, &KVFileLoader::UnloadArchive);
}

void KVFileSystem::ReloadLoader(size_t index) {
    if (index < loaders_.size()) loaders_[index]->Reload();
    cache_->Clear();
}

void KVFileSystem::UnloadLoader(size_t index) {
    if (index < loaders_.size()) loaders_[index]->Unload();
}

void KVFileSystem::ReloadAll() {
    for (const auto &loader : loaders_) loader->Reload();
    cache_->Clear();
}

void KVFileSystem::UnloadAll() {
    for (const auto &loader : loaders_) loader->Unload();
}

void KVFileSystem::EnablePackageCache(const std::string &path, bool on) {
    for (const auto &loader : loaders_) loader->EnableCache(path, on);
}

std::shared_ptr<KVFileLoader> KVFileSystem::GetLoader(size_t index) const {
    // The caller shares ownership, so the loader can outlive the file system.
    return index < loaders_.size() ? loaders_[index] : nullptr;
}

} // namespace kivo::filesystem
