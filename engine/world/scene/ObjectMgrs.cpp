/*
 * Holds the managers of a scene in a map and passes updates, statistics and release on to them.
 * The constructor fills the map from the table of kinds, then looks up five managers to keep them
 * as typed pointers as well. Those five stay owned after Unregister, so Release handles them apart
 * from the map.
 */
#include "engine/world/scene/ObjectMgrs.h"

#include "engine/common/Hash.h"
#include "engine/common/log/LogPrint.h"
#include "engine/world/mirror/MirrorMgr.h"
#include "engine/world/objects/CameraMgr.h"
#include "engine/world/objects/LightMgr.h"
#include "engine/world/objects/ObjectKinds.h"
#include "engine/world/sound/SpeakerMgr.h"
#include "engine/world/vegetation/VegetationMgr.h"

#include <algorithm>

namespace kivo::world {

// The key is a hash of the type name, so Get only finds a manager if the type id equals that hash.
static int32_t KeyOf(const IObjectMgr &manager) { return int32_t(common::HashString(manager.GetObjType())); }

ObjectMgrs::ObjectMgrs(Scene &scene) {
    for (const ObjectKind &kind : GetObjectKinds())
        Register(kind.createManager ? kind.createManager(scene) : new SimpleMgr(kind.name, kind.typeId));
    cameras = static_cast<CameraMgr *>(Get(TypeId::kCamera));
    lights = static_cast<LightMgr *>(Get(TypeId::kLight));
    speakers = static_cast<SpeakerMgr *>(Get(TypeId::kSpeaker));
    mirrors = static_cast<MirrorMgr *>(Get(TypeId::kMirror));
    vegetation = static_cast<VegetationMgr *>(Get(TypeId::kVegetation));
}

bool ObjectMgrs::Register(IObjectMgr *manager) {
    if (!manager || !manager->GetObjType()) {
        common::LogError("Invalid object mgr! NULL mgr pointer or IObjectMgr::GetObjType() return NULL");
        return false;
    }
    // emplace keeps the manager that is already there, so a second one with the same key is
    // refused.
    if (managers_.emplace(KeyOf(*manager), manager).second) return true;
    common::LogError("%s mgr already registered in this scene!", manager->GetObjType());
    return false;
}

bool ObjectMgrs::Unregister(IObjectMgr *manager) { return manager && managers_.erase(KeyOf(*manager)); }

IObjectMgr *ObjectMgrs::Get(uint32_t typeId) const {
    // Must be the same conversion as in KeyOf: an id of 0xFFFFFFFF is stored and searched as -1.
    const auto found = managers_.find(int32_t(typeId));
    return found == managers_.end() ? nullptr : found->second;
}

void ObjectMgrs::Update() {
    // Runs in ascending order of the signed keys, not in the order of registration.
    for (auto [key, manager] : managers_) manager->Update();
}

void ObjectMgrs::PrintStatistics() const {
    constexpr int kLevel = common::LogLevel::Statistics;
    int total = 0;
    for (auto [key, manager] : managers_) total += manager->GetObjectCount();
    common::LogPrint(kLevel, "/* Scene statistics begins........................................................ */");
    common::LogPrint(kLevel, "Total object count: %d", total);
    for (auto [typeId, manager] : managers_)
        common::LogPrint(kLevel, "\t %d object count: %d//%d", typeId, manager->GetObjectCount(), total);
    common::LogPrint(kLevel, "/* Scene statistics ends.......................................................... */");
}

void ObjectMgrs::Release() {
    IObjectMgr *const own[] = {cameras, lights, speakers, mirrors, vegetation};
    // Skips the five, which may still be in the map, so that none is released twice.
    for (auto [key, manager] : managers_)
        if (!std::ranges::count(own, manager)) manager->Release();
    for (IObjectMgr *manager : own) manager->Release();
}

} // namespace kivo::world
