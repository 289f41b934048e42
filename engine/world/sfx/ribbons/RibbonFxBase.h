#pragma once

#include "engine/math3d/Rect.h"
#include "engine/world/sfx/draw/GeometrySfxBase.h"

namespace kivo::world {

// What beams and trails share: they lie anywhere in the world, and not round their node.
class RibbonFxBase : public GeometrySfxBase {
protected:
    using GeometrySfxBase::GeometrySfxBase;

    // The box of the two corners, and so much more to every side. They are in the space that the matrix leads out of,
    // or else in the world.
    void SetReach(const math3d::Vector3 &min, const math3d::Vector3 &max, float margin,
                  const math3d::Matrix *toWorld = nullptr);
    // What a sheet shows at that time, which is in seconds; all of any other texture.
    math3d::Rect GetSheetFrame(double time) const;
};

} // namespace kivo::world
