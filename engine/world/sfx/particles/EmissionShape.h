#pragma once

#include "engine/math3d/AABB.h"

namespace kivo::utils {
class Random;
}

namespace kivo::world {

class EmitterData;

struct SpawnPoint {
    math3d::Vector3 position, velocity;
};

// Estimated bounds of a record's particles.
struct EmissionBounds {
    AABB box;
    uint32_t randomNumberCount = 0; // random numbers that the estimate took
};

// A random unit vector. Not uniform: it points to a random place in a cube.
math3d::Vector3 RandomDirection(utils::Random &random);

// Chooses where a record's particles start and how fast, in the local space of the emitter's node.
class EmissionShape {
public:
    // These values are stored in files. For Bones the emitter chooses the position; here it is the same as Point.
    enum Type : uint32_t { Sphere, Point, Ring, Cone, Cylinder, Radial, Fan, Bones, Box, Outline, Track, kTypeCount };

    // The record must outlive this. False if the points of its track file are missing; logs an error.
    bool Init(const EmitterData &record);
    bool Exists() const;
    // Axes of the emission plane. The second row is the record's plane direction.
    math3d::Matrix3 GetFrame() const;

    float GetRadius(double lifeFraction) const;
    // Chooses the start of one particle. Hot path.
    SpawnPoint Sample(float radius, utils::Random &random);
    // Bounds of some sample particles, from where they start to roughly where they end.
    EmissionBounds EstimateEmissionBounds() const;

private:
    float SampleShellRadius(float radius, utils::Random &random) const;
    math3d::Vector3 SampleRing(float radius, utils::Random &random) const;
    math3d::Vector3 SampleCone(float radius, utils::Random &random) const;
    SpawnPoint SampleFan(float radius, utils::Random &random) const;
    math3d::Vector3 SampleBox(float radius, utils::Random &random) const;
    math3d::Vector3 SampleOutline(float radius, utils::Random &random) const;
    SpawnPoint SampleAtUnitSpeed(float radius, utils::Random &random);
    uint32_t CountNumbersOfOne() const;

    const EmitterData *record_ = nullptr;
    math3d::Vector3 u_, v_; // perpendicular to the record's plane direction
    uint32_t nextTrackPoint_ = 0;
};

} // namespace kivo::world
