#include "engine/world/sfx/SfxDataMgr.h"

#include "engine/common/Hash.h"
#include "engine/game/ResourceFiles.h"
#include "engine/world/sfx/SfxFileChain.h"

#include <algorithm>

namespace kivo::world {

namespace {

bool IsUnreferenced(const std::pair<const std::string, SfxFileData *> &entry) {
    return entry.second->GetRefCount() == 0;
}

} // namespace

SfxDataMgr &SfxDataMgr::Instance() {
    static auto &manager = *new SfxDataMgr;
    return manager;
}

SfxDataMgr::Pointer SfxDataMgr::Load(const char *path, bool loadNow) {
    const auto admits = [](const std::string &name) {
        return SfxFileChain::Admits(SfxFileChain::kLoading, name.c_str());
    };
    if (path && *path) {
        const std::string name = game::NormalizeResourcePath(path);
        if (!admits(name)) return nullptr;
        if (Pointer data = LoadFile(name, loadNow)) return data;
    }
    const std::string replacement = game::NormalizeResourcePath(GetReplacement());
    return admits(replacement) ? LoadFile(replacement, loadNow) : nullptr;
}

SfxDataMgr::Pointer SfxDataMgr::LoadFile(const std::string &name, bool loadNow) {
    Pointer data = FindOrInsert(name);
    if (!loadNow || data->GetLoadState() == LoadState::Loaded) return data;
    const common::TraceLogScope trace("Loading %s", name.c_str());
    return data->EnsureLoaded() ? std::move(data) : nullptr;
}

// Creates a new entry if the existing one has failed to load, or holds the replacement of a file that exists by now.
SfxDataMgr::Pointer SfxDataMgr::FindOrInsert(const std::string &name) {
    const game::IAsyncLoader *loader = common::g_interfaces.asyncLoader;
    const bool isCached = !loader || loader->GetResObjectCache();
    const auto isGood = [&](const SfxFileData &data) {
        const LoadState state = data.GetLoadState();
        if (state == LoadState::Loaded && data.isPlaceholder_) return !common::g_interfaces.resFileSystem->Exists(name);
        return state != LoadState::Failed;
    };
    std::string key = sys::ToLowerCopy(name);
    std::lock_guard lock(mutex_);
    for (auto [entry, end] = entries_.equal_range(key); isCached && entry != end; ++entry)
        if (isGood(*entry->second)) return common::Hold(entry->second);

    auto *data = new SfxFileData;
    data->SetName(name.c_str());
    data->SetNameKey(common::HashString(key.c_str()));
    entries_.emplace(std::move(key), data);
    return common::Hold(data);
}

bool SfxDataMgr::Purge() {
    std::vector<SfxFileData *> unused;
    {
        std::lock_guard lock(mutex_);
        std::erase_if(entries_,
                      [&](const auto &entry) { return IsUnreferenced(entry) && unused.emplace_back(entry.second); });
    }
    for (SfxFileData *data : unused) data->Destroy();
    return !unused.empty();
}

int SfxDataMgr::CountUnreferenced() const {
    std::lock_guard lock(mutex_);
    return int(std::ranges::count_if(entries_, IsUnreferenced));
}

void SfxDataMgr::ReleaseAllData() {
    while (Purge()) {
    }
    std::unique_lock lock(mutex_);
    const auto held = std::exchange(entries_, {});
    lock.unlock();
    for (const auto &[key, data] : held)
        if (data->IsSettled()) data->ReleaseData();
    for (const auto &entry : held)
        if (IsUnreferenced(entry)) entry.second->Destroy();
}

} // namespace kivo::world
