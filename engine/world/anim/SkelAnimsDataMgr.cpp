#include "engine/world/anim/SkelAnimsDataMgr.h"

#include "engine/common/Hash.h"
#include "engine/common/log/LogPrint.h"
#include "engine/game/ResourceFiles.h"
#include "engine/world/anim/SkelAnimsData.h"

namespace kivo::world {

SkelAnimsDataMgr &SkelAnimsDataMgr::Instance() {
    static auto &manager = *new SkelAnimsDataMgr;
    return manager;
}

template <class Test>
SkelAnimsDataMgr::Pointer SkelAnimsDataMgr::FindLocked(const std::string &name, Test isWanted) {
    for (auto [entry, end] = table_.equal_range(name); entry != end; ++entry)
        if (isWanted(*entry->second) && entry->second->AddRefIfUsed()) return Pointer(entry->second);
    return nullptr;
}

SharedObject *SkelAnimsDataMgr::Create(const char *path, bool loadNow) {
    if (!path || !*path) return nullptr;
    const std::string name = game::NormalizeResourcePath(path);
    const game::IAsyncLoader *loader = common::g_interfaces.asyncLoader;
    const bool isCached = !loader || loader->GetResObjectCache();

    std::unique_lock lock(mutex_);
    Pointer data = FindLocked(
        name, [&](const SkelAnimsData &known) { return isCached && known.GetLoadState() != LoadState::Failed; });
    if (!data) {
        data = common::Hold(new SkelAnimsData);
        data->SetName(name.c_str());
        data->SetNameKey(common::HashString(name.c_str()));
        table_.emplace(name, data.get());
    }
    lock.unlock();
    return !loadNow || data->EnsureLoaded() ? data.release() : nullptr;
}

SkelAnimsDataMgr::Pointer SkelAnimsDataMgr::Load(const char *path) {
    return Pointer(static_cast<SkelAnimsData *>(Create(path, true)));
}

SkelAnimsDataMgr::Pointer SkelAnimsDataMgr::Find(const std::string &name, uint32_t serial) {
    std::lock_guard lock(mutex_);
    return FindLocked(name, [&](const SkelAnimsData &known) { return known.GetSerial() == serial; });
}

void SkelAnimsDataMgr::Destroy(SkelAnimsData &data) {
    {
        std::lock_guard lock(mutex_);
        auto [entry, end] = table_.equal_range(data.GetName().c_str());
        while (entry != end) entry = entry->second == &data ? table_.erase(entry) : std::next(entry);
    }
    data.Destroy();
}

void SkelAnimsDataMgr::ReportLeaksAndClear() {
    std::unique_lock lock(mutex_);
    const auto leaks = std::exchange(table_, {});
    lock.unlock();
    for (const auto &[name, data] : leaks) common::LogError("SkelAnimsData leak: %s", name.c_str());
}

void SkelAnimsDataMgr::DumpStats(const utils::XmlDoc &parent) {
    const utils::XmlDoc list = parent.AddChild("SkelAnimsDataMgr");
    std::lock_guard lock(mutex_);
    for (const auto &[name, data] : table_) {
        if (!data->IsSettled()) continue;
        const utils::XmlDoc element = list.AddChild("SkelAnimsData");
        element->SetAttributeString("", "name", name);
        element->SetAttributeInt("", "mem_size", int32_t(data->GetMemorySize()));
        element->SetAttributeString("", "ref_count", std::to_string(data->GetRefCount()));
        element->SetAttributeInt("", "version", int32_t(data->GetVersion()));
        element->SetAttributeString("", "anim_count", std::to_string(data->GetAnimCount()));
    }
}

} // namespace kivo::world
