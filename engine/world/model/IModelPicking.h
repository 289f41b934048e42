#pragma once

#include "engine/math3d/Forward.h"

#include <cstdint>

namespace kivo {
class ViewFrustum;
}

namespace kivo::world {

// Scripts use the values of both enums. Any other pick type works like Box.
enum class PickType : int32_t { Picker = 1, Box = 2, Triangles = 3 };
enum class HitMask : int32_t { Default = 0, Skip = 1, Enforce = 2 /* also while it is hidden */ };

// Ray tests against a model. Rays are in world space, and distances are fractions of the ray's vector. `scale` enlarges
// the model in its local space; it may be null. Back faces of the mesh are ignored, unless the material is two-sided.
// The picking shape is hit from both sides.
class IModelPicking {
public:
    // Whether the scene's picking includes this model.
    virtual void SetPickable(bool pickable) = 0;
    virtual bool IsPickable() const = 0;
    virtual void SetPickType(PickType type) = 0;
    virtual PickType GetPickType() const = 0;
    virtual bool HasPicker() const = 0;
    virtual void SetSubmeshHitMask(uint32_t submesh, HitMask mask) = 0;

    // Finds any hit that is nearer than `distance`. The pick type selects the shape; triangles are only tested if
    // `precise` is true, and otherwise the box.
    virtual bool HitByRay(const math3d::Line3 &ray, float &distance, bool precise, const math3d::Vector3 *scale) = 0;
    // Finds the nearest triangle. Its index counts from the first one of the sub-mesh. Writes the results only if the
    // hit is nearer than `distance`.
    virtual bool HitByRayDetail(const math3d::Line3 &ray, float &distance, uint32_t &submesh, uint32_t &triangle,
                                const math3d::Vector3 *scale) = 0;
    // Returns false if the model is completely inside the frustum, or if one of the frustum's edges hits it.
    virtual bool IsCulledByFrustum(const ViewFrustum *frustum) = 0;

    // In world space. Returns false if there is no such triangle.
    virtual bool GetTriangleNormal(uint32_t submesh, uint32_t triangle, math3d::Vector3 &normal) = 0;
    // Returns the color of the first vertex as 0xAARRGGBB, or 0 if there is none.
    virtual uint32_t GetTriangleColor(uint32_t submesh, uint32_t triangle) const = 0;

protected:
    ~IModelPicking() = default;
};

} // namespace kivo::world
