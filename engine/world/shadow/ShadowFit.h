#pragma once

#include "engine/math3d/AABB.h"

#include <optional>

// The camera of a shadow map. Directions are unit vectors in which the light travels.

namespace kivo::world {

struct ShadowCamera {
    math3d::Matrix view;       // includes the perspective if there is one
    math3d::Matrix projection; // orthographic
    math3d::Vector3 center;    // only without a perspective

    // Transforms from world space to the map: x and y from -1 to 1, and the depth from 0 to 1.
    math3d::Matrix GetShadowMatrix() const;
};

// Distances along the light, for a map that is fitted to a box.
struct ShadowDepths {
    float lightDistanceOffset = 150; // from the camera to the box
    float nearClip = 100;
    float farClip = 400; // the depth of the box is added
};

// The same for a map that is fitted to a sphere.
inline constexpr ShadowDepths kSphereDepths = {.lightDistanceOffset = 150, .nearClip = 100, .farClip = 200};

struct ShadowSphere {
    math3d::Vector3 center;
    float radius;
};

// Returns a rotation that looks along `direction`, with its y axis as close to `up` as possible. This is light space.
math3d::Matrix MakeLightOrient(const math3d::Vector3 &direction, const math3d::Vector3 &up = {0, 1, 0});

// Boxes are in light space. `light` is its rotation, from MakeLightOrient.

// Orthographic maps. `last` is the center of the last map: it keeps the texels at the same places on the ground while
// the viewer or the casters move.
ShadowCamera FitBox(const AABB &casters, const math3d::Matrix &light, const ShadowDepths &depths,
                    const math3d::Vector3 &last = {});
ShadowCamera FitSphere(const ShadowSphere &casters, const math3d::Vector3 &direction, const math3d::Vector3 &last = {});

// Light-space perspective maps, which have more texels near the viewer. `viewer` is the world matrix of the viewer's
// camera. A higher `rate` warps less. Empty if `rate` is not above 0, or if the viewer looks along the light, because
// then no part of the map is closer to the viewer than another.
std::optional<ShadowCamera> FitBoxInPerspective(const AABB &casters, const math3d::Matrix &light,
                                                const ShadowDepths &depths, const math3d::Matrix &viewer, float rate);
std::optional<ShadowCamera> FitSphereInPerspective(const ShadowSphere &casters, const math3d::Vector3 &direction,
                                                   const math3d::Matrix &viewer, float rate);

} // namespace kivo::world
