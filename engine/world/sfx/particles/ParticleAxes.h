#pragma once

#include "engine/math3d/Matrix.h"

namespace kivo::world {

class ParticlePolyFxData;

// How the quads of one particle system lie in the world before each turns by its own angle. All have the length 1.
struct ParticleAxes {
    // The record's "DirType". Files know the numbers.
    enum Type : uint32_t { Camera, Upright, NodePlane, NodeDirection, WorldDirection, AlongDirection };

    static ParticleAxes Of(const ParticlePolyFxData &record, const math3d::Matrix &view,
                           const math3d::Matrix3 &nodeRotation);

    math3d::Vector3 right = {1, 0, 0}, up = {0, 1, 0}, facing = {0, 0, 1};
};

} // namespace kivo::world
