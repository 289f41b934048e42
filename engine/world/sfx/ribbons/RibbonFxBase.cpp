#include "engine/world/sfx/ribbons/RibbonFxBase.h"

#include "engine/math3d/BoxMaking.h"
#include "engine/world/sfx/data/GeometrySfxBaseData.h"
#include "engine/world/sfx/draw/SfxQuads.h"

namespace kivo::world {

using math3d::Vector3;

void RibbonFxBase::SetReach(const Vector3 &min, const Vector3 &max, float margin, const math3d::Matrix *toWorld) {
    const Vector3 rim = Vector3{1, 1, 1} * std::abs(margin);
    AABB box = BoxBetween(min - rim, max + rim);
    if (toWorld) box.Transform(*toWorld);
    box.Transform(GetSpaceNode()->GetInverseWorldMatrix());
    SetBounds(box);
}

math3d::Rect RibbonFxBase::GetSheetFrame(double time) const {
    const auto &record = GetRecord<GeometrySfxBaseData>();
    if (!record.HasSheet()) return render::kWholeTexture;
    const float length = record.texture->GetFrameTimeLength(), played = WithinSheet(time * 1000);
    return SheetFrame::At(*record.texture, played >= 0 ? played : played < 0 ? played + length : 0, false).uv;
}

} // namespace kivo::world
