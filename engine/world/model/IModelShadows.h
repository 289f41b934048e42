#pragma once

#include "engine/math3d/Plane.h"

#include <cstdint>

namespace kivo::world {

class ILight;

// A model's planar shadows, which are kept and not drawn. Shadow maps go by the switches of IModelMaterials.
class IModelShadows {
public:
    // Up to eight.
    virtual void AddShadow(const math3d::Plane &plane, const ILight &light, uint32_t mode) = 0;
    virtual void ClearShadows() = 0;
    virtual void SetShadowVisible(bool visible) = 0;
    // For those of the light with that index.
    virtual void SetShadowAlpha(int32_t light, uint8_t alpha) = 0;
    // 0 round, 1 planar.
    virtual void SetShadowType(int32_t type) = 0;
    virtual int32_t GetShadowType() const = 0;

protected:
    ~IModelShadows() = default;
};

} // namespace kivo::world
