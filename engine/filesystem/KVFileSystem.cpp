#include "engine/filesystem/KVFileSystem.h"

#include "engine/filesystem/KVFileCache.h"
#include "engine/filesystem/KVFileLoader.h"
#include "engine/filesystem/KVFileLoaderCreatorRegistry.h"
#include "engine/filesystem/KVFileSystemLogInterface.h"
#include "engine/filesystem/KVMemoryFile.h"
#include "engine/filesystem/KVRealFileOpenerRegistry.h"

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

KVFileSystem::KVFileSystem() = default;
KVFileSystem::~KVFileSystem() = default;

bool KVFileSystem::Init(const std::vector<LoaderEntry> &entries) {
    if (IsInitialised()) {
        FsLogError("KVFileSystem has already been initialized!");
        return false;
    }
    for (const LoaderEntry &entry : entries) {
        if (auto loader = MakeLoader(entry)) loaders_.push_back(std::move(loader));
    }
    return IsInitialised();
}

bool KVFileSystem::Exists(const std::string &path) const {
    std::shared_ptr<KVFileCache> cache = cache_.Get();
    if (cache && cache->Find(path)) return true;
    for (const auto &loader : loaders_)
        if (loader->Exists(path)) return true;
    return false;
}

std::shared_ptr<KVFile> KVFileSystem::Open(const std::string &path, bool stream) const {
    std::shared_ptr<KVFileCache> cache = cache_.Get();
    if (cache)
        if (std::shared_ptr<KVMemoryFile> cached = cache->Find(path)) return cached->Clone();
    for (const auto &loader : loaders_) {
        std::shared_ptr<KVFile> file = loader->Open(path, stream);
        if (!file) continue;
        if (cache) cache->Add(path, file);
        return file;
    }
    return {};
}

int64_t KVFileSystem::GetLastWriteTime(const std::string &path) const {
    for (const auto &loader : loaders_)
        if (loader->Exists(path)) return loader->GetLastWriteTime(path);
    return -1;
}

void KVFileSystem::EnableFileCache(bool on) {
    if (on == bool(cache_.Get())) return;
    cache_.Set(on ? std::make_shared<KVFileCache>() : nullptr);
}

void KVFileSystem::EmptyCache() {
    if (cache_.Get()) cache_.Set(std::make_shared<KVFileCache>());
}

bool KVFileSystem::RemoveCacheEntry(const std::string &path) {
    std::shared_ptr<KVFileCache> cache = cache_.Get();
    return cache && cache->Remove(path);
}

void KVFileSystem::RearrangeCache(float minutes, int32_t megabytes) {
    std::shared_ptr<KVFileCache> cache = cache_.Get();
    if (cache) cache->Rearrange(std::chrono::duration<double>(std::trunc(minutes * 60.0)), megabytes);
}

std::vector<std::shared_ptr<KVFileLoader>> KVFileSystem::LoadersAt(const std::string &path) const {
    std::vector<std::shared_ptr<KVFileLoader>> found;
    for (const auto &loader : loaders_)
        if (loader->GetOpener()->GetAbsolutePath(path) == loader->GetRoot()) found.push_back(loader);
    return found;
}

bool KVFileSystem::Reload(const std::string &path) {
    auto loaders = LoadersAt(path);
    for (const auto &loader : loaders) loader->Reload();
    EmptyCache();
    return !loaders.empty();
}

bool KVFileSystem::Unload(const std::string &path) {
    auto loaders = LoadersAt(path);
    for (const auto &loader : loaders) loader->Unload();
    return !loaders.empty();
}

void KVFileSystem::ReloadLoader(size_t index) {
    if (index < loaders_.size()) loaders_[index]->Reload();
    EmptyCache();
}

void KVFileSystem::UnloadLoader(size_t index) {
    if (index < loaders_.size()) loaders_[index]->Unload();
}

void KVFileSystem::ReloadAll() {
    for (const auto &loader : loaders_) loader->Reload();
    EmptyCache();
}

void KVFileSystem::UnloadAll() {
    for (const auto &loader : loaders_) loader->Unload();
}

void KVFileSystem::EnablePackageCache(const std::string &path, bool on) {
    for (const auto &loader : loaders_) loader->EnableCache(path, on);
}

std::shared_ptr<KVFileLoader> KVFileSystem::GetLoader(size_t index) const {
    return index < loaders_.size() ? loaders_[index] : nullptr;
}

} // namespace kivo::filesystem
