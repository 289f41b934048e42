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

// How far a record's particles get, roughly.
struct EmissionReach {
    AABB box;
    uint32_t drawnNumbers = 0; // for the estimate
};

// Each component is drawn from -1 to 1 before it is given the length 1.
math3d::Vector3 DrawDirection(utils::Random &random);

// Where a record's particles are born and how they set out, in the space of the emitter's node.
class EmissionShape {
public:
    // Files know the numbers. Bones are the emitter's business, and a point here.
    enum Type : uint32_t { Sphere, Point, Ring, Cone, Cylinder, Radial, Fan, Bones, Box, Outline, Track, kTypeCount };

    // The record is borrowed. False, with the reason in the log, when it lacks the points of its track file.
    bool Init(const EmitterData &record);
    bool Exists() const;
    // Its second row is the record's plane direction.
    math3d::Matrix3 GetFrame() const;

    float GetRadius(double lifeFraction) const;
    // Hot.
    SpawnPoint Draw(float radius, utils::Random &random);
    // Around the places where some particles begin, and about where they end.
    EmissionReach EstimateReach() const;

private:
    float DrawShellRadius(float radius, utils::Random &random) const;
    math3d::Vector3 DrawOnRing(float radius, utils::Random &random) const;
    math3d::Vector3 DrawInCone(float radius, utils::Random &random) const;
    SpawnPoint DrawInFan(float radius, utils::Random &random) const;
    math3d::Vector3 DrawInBox(float radius, utils::Random &random) const;
    math3d::Vector3 DrawInOutline(float radius, utils::Random &random) const;
    SpawnPoint DrawAtUnitSpeed(float radius, utils::Random &random);
    uint32_t CountNumbersOfOne() const;

    const EmitterData *record_ = nullptr;
    math3d::Vector3 u_, v_; // across the record's plane direction
    uint32_t nextTrackPoint_ = 0;
};

} // namespace kivo::world
