#include "engine/world/sfx/LensFlareSfx.h"

#include "engine/math3d/Matrix.h"
#include "engine/render/pipeline/ICameraBase.h"
#include "engine/world/objects/ICamera.h"
#include "engine/world/sfx/LensFlareList.h"
#include "engine/world/sfx/data/ControlFxData.h"

namespace kivo::world {

void LensFlareSfx::AdvanceTime() {
    SfxBase::AdvanceTime();
    const ICamera *camera = state_ == SfxState::Active ? GetSceneCamera() : nullptr;
    if (!camera) return;
    const auto &record = GetRecord<LensFlareSfxData>();

    math3d::Vector3 seen = GetSpaceNode()->GetWorldPosition();
    math3d::TransformPointAffine(seen, camera->GetRenderCamera().GetViewMatrix());
    seen.z -= record.worldBias;

    const math3d::Matrix &projection = camera->GetProjectionMatrix();
    const float w = seen.Dot({projection.m[0][3], projection.m[1][3], projection.m[2][3]}) + projection.m[3][3];
    const math3d::Vector3 clip = math3d::TransformPointAffine(seen, projection);

    const float time = LifeFraction();
    LensFlareList::Instance().Add(w > 0 ? clip / w : clip, record.colorFrame.Sample(time),
                                  record.strengthFrame.Sample(time));
}

} // namespace kivo::world
