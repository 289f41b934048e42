#pragma once

#include "engine/math3d/Rect.h"
#include "engine/world/sfx/draw/GeometrySfxBase.h"

namespace kivo::world {

// Base class of beams and trails. Their geometry can be anywhere in the world, not just around their node.
class RibbonFxBase : public GeometrySfxBase {
protected:
    using GeometrySfxBase::GeometrySfxBase;

    // Sets the bounds to the box between two corners, grown by `margin`. The corners are in world space, or in the
    // space that `toWorld` transforms from.
    void SetReach(const math3d::Vector3 &min, const math3d::Vector3 &max, float margin,
                  const math3d::Matrix *toWorld = nullptr);
    // The frame of the sheet at this time, in seconds. The whole texture if it is not a sheet.
    math3d::Rect GetSheetFrame(double time) const;
};

} // namespace kivo::world
