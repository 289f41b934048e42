#pragma once

#include "engine/math3d/Matrix.h"

#include <cstdint>

namespace kivo::world {

class ParticlePolyFxData;

// World-space axes of the quads of a particle system, before the rotation of each particle. All are unit vectors.
struct ParticleAxes {
    // The record's "DirType". These values are stored in files.
    enum Type : uint32_t { Camera, Upright, NodePlane, NodeDirection, WorldDirection, AlongDirection };

    static ParticleAxes Of(const ParticlePolyFxData &record, const math3d::Matrix &view,
                           const math3d::Matrix3 &nodeRotation);

    math3d::Vector3 right = {1, 0, 0}, up = {0, 1, 0}, facing = {0, 0, 1};
};

} // namespace kivo::world
