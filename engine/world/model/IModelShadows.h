#pragma once

#include "engine/math3d/Plane.h"

#include <cstdint>

namespace kivo::world {

class ILight;

// The planar shadows of a model. They are only stored, and not drawn. For shadow maps, see SetCastShadow in
// IModelMaterials.
class IModelShadows {
public:
    // A model can have up to eight.
    virtual void AddShadow(const math3d::Plane &plane, const ILight &light, uint32_t mode) = 0;
    virtual void ClearShadows() = 0;
    virtual void SetShadowVisible(bool visible) = 0;
    // Changes the shadows that belong to the light with this index.
    virtual void SetShadowAlpha(int32_t light, uint8_t alpha) = 0;
    // 0 round, 1 planar.
    virtual void SetShadowType(int32_t type) = 0;
    virtual int32_t GetShadowType() const = 0;

protected:
    ~IModelShadows() = default;
};

} // namespace kivo::world
