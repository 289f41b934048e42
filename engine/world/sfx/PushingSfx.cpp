#include "engine/world/sfx/PushingSfx.h"

#include "engine/collision/ISceneCol.h"
#include "engine/math3d/BoxMaking.h"
#include "engine/world/scene/IScene.h"
#include "engine/world/sfx/data/ForceFxData.h"
#include "engine/world/space/GraphOperation.h"

namespace kivo::world {

using math3d::Vector3;

// --- Plants

void VegCollisionSfx::OnEnterScene(IScene &scene) {
    SfxBase::OnEnterScene(scene);
    if (!hitter_) hitter_ = AllocHitter();
    if (hitter_) hitter_->Enter(scene);
}

void VegCollisionSfx::OnLeaveScene(IScene &scene) {
    if (hitter_) hitter_->Leave();
    SfxBase::OnLeaveScene(scene);
}

void VegCollisionSfx::AdvanceTime() {
    SfxBase::AdvanceTime();
    if (!hitter_) return;
    const ISpaceNode &node = *GetSpaceNode();
    hitter_->SetPosition(node.GetWorldPosition());
    hitter_->SetRadius(node.GetWorldScale().x * GetRecord<VegCollisionSfxData>().scaleFrame.Sample(LifeFraction()));
}

// --- Physics bodies

bool PhyExplodeSfx::InitFromData(const SfxBaseData &record, int level) {
    if (!SfxBase::InitFromData(record, level)) return false;
    lifeSpan_ = 0.5f; // seconds; overrides the record
    return true;
}

void PhyExplodeSfx::OnStateChanged(SfxState) {
    constexpr float kStrengths[] = {500, 1400, 2300, 2500}; // by strength type; the last for any other value
    IScene *scene = GetScene();
    if (state_ != SfxState::Active || !scene || !scene->GetColScene(false)) return;
    const auto &record = GetRecord<PhyExplodeSfxData>();
    const Vector3 center = GetSpaceNode()->GetWorldPosition();

    const GraphOperation operation;
    scene->TriggerOpenModels(CubeAround(center, record.affectRadius));
    if (collision::ISceneCol *physics = scene->GetColScene(false))
        physics->Explode(center, record.affectRadius, kStrengths[std::min(uint32_t(record.strengthType), 3u)]);
}

} // namespace kivo::world
