#pragma once

#include "engine/math3d/Forward.h"

#include <cstdint>

namespace kivo {
class ViewFrustum;
}

namespace kivo::world {

// Scripts know the numbers of both. Any other pick type is as Box.
enum class PickType : int32_t { Picker = 1, Box = 2, Triangles = 3 };
enum class HitMask : int32_t { Default = 0, Skip = 1, Enforce = 2 /* also while it is hidden */ };

// Rays against a model. They lie in the world; a distance is a fraction of the ray's vector. `scale` may be null; it
// grows the model in its own space. Triangles that face away are not hit, unless their material shows both sides.
class IModelPicking {
public:
    // Whether the scene's picks look at it.
    virtual void SetPickable(bool pickable) = 0;
    virtual bool IsPickable() const = 0;
    virtual void SetPickType(PickType type) = 0;
    virtual PickType GetPickType() const = 0;
    virtual bool HasPicker() const = 0;
    virtual void SetSubmeshHitMask(uint32_t submesh, HitMask mask) = 0;

    // Some hit nearer than `distance`, by the shape of the pick type; triangles count only with `precise`.
    virtual bool HitByRay(const math3d::Line3 &ray, float &distance, bool precise, const math3d::Vector3 *scale) = 0;
    // The nearest triangle, which counts from its sub-mesh's first. Writes nothing unless it is nearer than `distance`.
    virtual bool HitByRayDetail(const math3d::Line3 &ray, float &distance, uint32_t &submesh, uint32_t &triangle,
                                const math3d::Vector3 *scale) = 0;
    // False when it lies wholly inside, or an edge of the frustum passes through it.
    virtual bool IsCulledByFrustum(const ViewFrustum *frustum) = 0;

    // In the world. False for a triangle that there is not.
    virtual bool GetTriangleNormal(uint32_t submesh, uint32_t triangle, math3d::Vector3 &normal) = 0;
    // 0xAARRGGBB, of its first vertex; 0 when there is none.
    virtual uint32_t GetTriangleColor(uint32_t submesh, uint32_t triangle) const = 0;

protected:
    ~IModelPicking() = default;
};

} // namespace kivo::world
