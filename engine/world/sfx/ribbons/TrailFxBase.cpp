#include "engine/world/sfx/ribbons/TrailFxBase.h"

#include "engine/world/WorldState.h"
#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sfx/data/GeometrySfxBaseData.h"

namespace kivo::world {

bool TrailFxBase::InitTrail(const SfxBatchRule &rule, bool isInGroup, bool clampsTexture) {
    if (!GetRecord<GeometrySfxBaseData>().texture) {
        common::LogError("polytube's texture load failed!");
        return false;
    }
    isInGroup_ = isInGroup;
    DescribeRenderItem({rule, SfxShape::TwoTriangles(), false, clampsTexture});
    return true;
}

void TrailFxBase::InitColors(const ColorKeyCurve &curve, float count) {
    constexpr uint32_t kMaxColors = 4096;
    colors_.Init(curve, std::max(ClampCount(count, kMaxColors, "colours"), 2u));
}

// Restarts, or the trail would draw a streak from its old position.
void TrailFxBase::OnEnterScene(IScene &scene) {
    RibbonFxBase::OnEnterScene(scene);
    if (state_ == SfxState::Active) Restart();
}

const ISpaceNode *TrailFxBase::GetCarrier() const { return isInGroup_ ? root_->GetSpaceNode() : nullptr; }

Transform TrailFxBase::GetPlacement() const {
    Transform placement = GetSpaceNode()->GetWorldTransform();
    if (const ISpaceNode *carrier = GetCarrier()) placement.CombineInverse(carrier->GetWorldTransform());
    return placement;
}

Viewpoint TrailFxBase::GetViewpoint() const {
    const ISpaceNode *carrier = GetCarrier();
    const Viewpoint viewpoint(*GetViewer());
    return carrier ? viewpoint.From(carrier->GetWorldTransform()) : viewpoint;
}

void TrailFxBase::Draw(render::ISceneContext &context) {
    g_worldCounters.renderPolyTubes += int(quadCount_);
    const ISpaceNode *carrier = GetCarrier();
    Submit(context, quadCount_, carrier ? &carrier->GetWorldMatrix() : nullptr);
}

} // namespace kivo::world
