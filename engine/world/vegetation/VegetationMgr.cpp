#include "engine/world/vegetation/VegetationMgr.h"

#include "engine/common/log/LogPrint.h"
#include "engine/world/scene/IScene.h"
#include "engine/world/vegetation/VegHitter.h"

namespace kivo::world {

VegetationMgr *VegetationMgr::Of(IScene &scene) {
    return dynamic_cast<VegetationMgr *>(scene.GetObjectMgr(TypeId::kVegetation));
}

VegetationMgr::~VegetationMgr() {
    if (hitters_.GetCount() > 0) common::LogError("veg hitter not cleared before quit");
    hitters_.ForEach([](VegHitter &hitter) { hitter.owner_ = nullptr; });
}

void VegetationMgr::AddHitter(VegHitter &hitter) {
    if (hitter.owner_) return;
    hitter.owner_ = this;
    hitters_.Add(&hitter);
    if (hitter.hasMoved_) OnHitterMoved(hitter);
}

void VegetationMgr::RemoveHitter(VegHitter &hitter) {
    if (!hitters_.Remove(&hitter)) return;
    hitter.owner_ = nullptr;
    if (hitter.hasMoved_) std::erase(moved_, &hitter);
}

} // namespace kivo::world
