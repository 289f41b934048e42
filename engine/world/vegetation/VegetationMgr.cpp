#include "engine/world/vegetation/VegetationMgr.h"

#include "engine/common/log/LogPrint.h"
#include "engine/math3d/ViewFrustum.h"
#include "engine/render/IRenderer.h"
#include "engine/render/pipeline/ISceneContext.h"
#include "engine/utils/profiling/PerfScope.h"
#include "engine/world/objects/ICamera.h"
#include "engine/world/vegetation/VegHitter.h"
#include "engine/world/vegetation/VegetationSet.h"

namespace kivo::world {

static double GetSeconds() { return common::g_interfaces.renderer->GetFrameTime() / 1000; }

VegetationMgr::~VegetationMgr() {
    if (!sets_.empty()) common::LogError("veg not cleared before quit");
    if (hitters_.GetCount() > 0) common::LogError("veg hitter not cleared before quit");
    for (VegetationSet *set : sets_) set->owner_ = nullptr;
    hitters_.ForEach([](VegHitter &hitter) { hitter.owner_ = nullptr; });
}

void VegetationMgr::AddSet(VegetationSet &set) {
    if (set.owner_) return;
    set.owner_ = this;
    sets_.push_back(&set);
}

void VegetationMgr::RemoveSet(VegetationSet &set) {
    if (std::erase(sets_, &set)) set.owner_ = nullptr;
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

void VegetationMgr::MoveHitters(const math3d::Vector3 &offset) {
    hitters_.ForEach([&](VegHitter &hitter) { hitter.position_ += offset; });
}

void VegetationMgr::UpdateHits(const ICamera *camera) {
    if (!isEnabled || !isHitterEnabled || moved_.empty()) return;
    const utils::PerfScope<"VegHitter"> scope;
    for (VegHitter *hitter : moved_) {
        hitter->hasMoved_ = false;
        const float radius = hitter->GetRadius();
        if (!camera || camera->GetFrustum().CullBox(hitter->GetPosition(), {radius, radius, radius}, false)) continue;
        for (VegetationSet *set : sets_) set->HitTest(*hitter, GetSeconds());
    }
    moved_.clear();
}

void VegetationMgr::Render(render::ISceneContext &context, render::ILightUsage *lights) {
    if (!isEnabled || !context.GetCamera()) return;
    for (VegetationSet *set : sets_) set->Render(context, lights, GetSeconds());
}

} // namespace kivo::world
