#pragma once

#include "engine/math3d/AABB.h"

#include <optional>

// Where the camera of a shadow map stands. Directions are those in which the light travels, and have the length 1.

namespace kivo::world {

struct ShadowCamera {
    math3d::Matrix view;       // of a perspective fit it holds the perspective, too
    math3d::Matrix projection; // orthographic
    math3d::Vector3 center;    // of a plain fit

    // From the world into the map: x and y from -1 to 1, and the depth from 0 to 1.
    math3d::Matrix GetShadowMatrix() const;
};

// Along the light, for a map that is fitted to a box.
struct ShadowDepths {
    float lightDistanceOffset = 150; // from the camera to the box
    float nearClip = 100;
    float farClip = 400; // the box's own depth comes on top
};

// The same for a map round a sphere.
inline constexpr ShadowDepths kSphereDepths = {.lightDistanceOffset = 150, .nearClip = 100, .farClip = 200};

struct ShadowSphere {
    math3d::Vector3 center;
    float radius;
};

// A rotation that looks along the direction, and leans as little from `up` as it can: the light's own space.
math3d::Matrix MakeLightOrient(const math3d::Vector3 &direction, const math3d::Vector3 &up = {0, 1, 0});

// Boxes are as `light` sees them, which is such a rotation.

// The plain fits. With the center of the last one the texels stay where they lie on the ground, whoever moves.
ShadowCamera FitBox(const AABB &casters, const math3d::Matrix &light, const ShadowDepths &depths,
                    const math3d::Vector3 &last = {});
ShadowCamera FitSphere(const ShadowSphere &casters, const math3d::Vector3 &direction, const math3d::Vector3 &last = {});

// Light-space perspective maps, which spend more texels near the viewer, whose camera has that world matrix. A higher
// rate warps less. Nothing when he looks along the light: then no part of the map is nearer to him than another.
std::optional<ShadowCamera> FitBoxInPerspective(const AABB &casters, const math3d::Matrix &light,
                                                const ShadowDepths &depths, const math3d::Matrix &viewer, float rate);
std::optional<ShadowCamera> FitSphereInPerspective(const ShadowSphere &casters, const math3d::Vector3 &direction,
                                                   const math3d::Matrix &viewer, float rate);

} // namespace kivo::world
