#include "engine/world/anim/SkelAnimsDataMgr.h"

#include "engine/common/log/LogPrint.h"
#include "engine/game/ResourceFiles.h"
#include "engine/world/anim/SkelAnimsData.h"
#include "engine/world/script/ScriptThreads.h"

namespace kivo::world {

SkelAnimsDataMgr &SkelAnimsDataMgr::Instance() {
    static auto &manager = *new SkelAnimsDataMgr;
    return manager;
}

SharedObject *SkelAnimsDataMgr::Create(const char *path, bool loadNow) {
    if (!path || !*path) return nullptr;
    Pointer data = table_.FindOrAdd(
        game::NormalizeResourcePath(path), [] { return new SkelAnimsData; }, game::HasNotFailed);
    return !loadNow || data->EnsureLoaded() ? data.release() : nullptr;
}

SkelAnimsDataMgr::Pointer SkelAnimsDataMgr::Load(const char *path) {
    return Pointer(static_cast<SkelAnimsData *>(Create(path, true)));
}

SkelAnimsDataMgr::Pointer SkelAnimsDataMgr::Find(const std::string &name, uint32_t serial) {
    return table_.Find(name, [&](const SkelAnimsData &known) { return known.GetSerial() == serial; });
}

void SkelAnimsDataMgr::Destroy(SkelAnimsData &data) {
    table_.Remove(data);
    data.Destroy();
}

void SkelAnimsDataMgr::ReportLeaksAndClear() {
    for (const Pointer &data : table_.HoldAll()) {
        table_.Remove(*data);
        if (!AreScriptThreadsLeft()) common::LogError("SkelAnimsData leak: %s", data->GetName().c_str());
    }
}

void SkelAnimsDataMgr::DumpStats(const utils::XmlDoc &parent) {
    const utils::XmlDoc list = parent.AddChild("SkelAnimsDataMgr");
    table_.ForEach([&](const SkelAnimsData &data) {
        if (!data.IsSettled()) return;
        const utils::XmlDoc element = list.AddChild("SkelAnimsData");
        element->SetAttributeString("", "name", data.GetName().View());
        element->SetAttributeInt("", "mem_size", int32_t(data.GetMemorySize()));
        element->SetAttributeString("", "ref_count", std::to_string(data.GetRefCount()));
        element->SetAttributeInt("", "version", int32_t(data.GetVersion()));
        element->SetAttributeString("", "anim_count", std::to_string(data.GetAnimCount()));
    });
}

} // namespace kivo::world
