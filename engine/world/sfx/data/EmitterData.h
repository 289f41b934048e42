#pragma once

#include "engine/world/sfx/data/EmissionPoints.h"
#include "engine/world/sfx/data/GeometrySfxBaseData.h"
#include "engine/world/sfx/particles/EmissionShape.h"

namespace kivo::world {

// Base class of the records of the four kinds of particle emitters.
class EmitterData : public GeometrySfxBaseData {
public:
    // The emission types that need more than numbers.
    static constexpr uint32_t kFromBones = 7, kFromShape = 9, kFromTrack = 10;

    // --- Where particles start
    uint32_t emissionType = 0;
    float refThickerLen = 0;
    float emissionHeight = 5;
    bool inside = true;
    bool emitAtGround = false;
    KeyCurve emissionRadiusFrame;
    KeyCurve emissionDirDegreeFrame = ConstantCurve(0.f); // degrees
    ShapeSamples shapeSamples;                            // for kFromShape
    TrackPoints trackPoints;                              // for kFromTrack
    bool emitsInTrackOrder = false;                       // otherwise at random points
    std::vector<uint16_t> bindBones;                      // for kFromBones
    bool bindBonesHead = false;

    // --- Timing
    float particlesPerSecond = 0;
    bool emitEven = true;
    float emitUnevenTime = 1; // between bursts, above 0
    float emitEvenRandom = 0;
    float preEmitTime = 0; // at most 3
    float earlierTime = 0;
    bool emitAtBegin = false;
    float emitSleepMax = -1;
    float emitSleepMin = -1;
    float emitActiveMax = -1;
    float emitActiveMin = -1;
    float minSpriteLifespan = 1;
    float maxSpriteLifespan = 1;

    // --- Motion
    float minSpriteVelocity = 100;
    float maxSpriteVelocity = 100;
    float gravity = 0;
    math3d::Vector3 accelForward = {0, 1, 0}; // unit vector
    float friction = 0;
    bool alongMoveDir = false;
    math3d::Vector3 planeDir = {0, 1, 0}; // unit vector
    math3d::Vector3 randomSum;
    int32_t randomSumInterval = 0; // 0 or more
    EmissionBounds reach;          // computed from the fields above
    int32_t anchorSum = 0;
    uint32_t trackActionType = 0;
    bool isDerive = false;
    float deriveValue = 0.5f;
    uint32_t collisionPlane = 0;
    float collisionPlaneOffset = 0;
    float reboundAttenuation = 0.5f;

    // --- Appearance
    uint32_t colorType = 1;
    bool disableBB = false;
    bool randomOrigRotate = false;
    float origRotation = 0, origRotationRandom = 0; // the start angle is origRotation +/- origRotationRandom
    float spin = 0, spinRandom = 0;

protected:
    using GeometrySfxBaseData::GeometrySfxBaseData;
    bool Load(const utils::XmlDoc &element) override;

private:
    void LoadRotation(const utils::XmlDoc &element);
    bool LoadEmissionPoints(const utils::XmlDoc &element);
};

} // namespace kivo::world
