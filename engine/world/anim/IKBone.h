#pragma once

#include "engine/math3d/Quaternion.h"

#include <cstdint>

namespace kivo::world {

// One bone of an IK chain, as a script describes it.
struct IKBone {
    static constexpr float kNoLimit = 10000;

    // Relative to the chain's root.
    math3d::Quaternion rotation = {0, 0, 0, 0};
    math3d::Vector3 position;
    // Relative to the parent bone.
    math3d::Quaternion localRotation = {0, 0, 0, 0};
    math3d::Vector3 localPosition;
    math3d::Vector3 minAngles = {kNoLimit, kNoLimit, kNoLimit}; // degrees about each axis
    math3d::Vector3 maxAngles = {kNoLimit, kNoLimit, kNoLimit};
    uint16_t boneIndex = 0;
};

} // namespace kivo::world
