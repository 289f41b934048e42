#pragma once

#include "engine/world/sfx/data/GeometrySfxBaseData.h"

namespace kivo::world {

// Base class of the records of effects that run from their node to an end point.
class LeadingFxBaseData : public GeometrySfxBaseData {
public:
    math3d::Vector3 endPos = {5, 0, 0};
    int32_t endPosType = 0;
    std::string endPosSfx; // an effect file that plays there

protected:
    using GeometrySfxBaseData::GeometrySfxBaseData;
    bool Load(const utils::XmlDoc &element) override;
};

// A beam.
class LeadingFxData final : public LeadingFxBaseData {
public:
    static constexpr int32_t kMaxPieces = 32, kMaxSegments = 1000;

    LeadingFxData() : LeadingFxBaseData(SfxType::Leading) {}

    float startAngle = 0; // degrees, like rotSpeed
    bool faceCamera = false;
    float rotSpeed = 0;
    float twistAngle = 0;
    int32_t pieceCount = 1;
    int32_t segCount = 0; // -1 would leave no quads, and is an error
    float width = 1;
    float torquePercent = 0;
    float torqueInterval = 0;
    float uvSpeed = 0;
    int32_t uvStartRandom = -1;
    int32_t texStyle = 0;
    int32_t textureClockRotate = 0;
    bool sprRandom = false;
    float sprSpeed = 1;
    ColorKeyCurve colorFrame;
    KeyCurve lenUvScaleFrame;

private:
    bool Load(const utils::XmlDoc &element) override;
};

// Ribbons that fly along a track to the end point.
class LeadingExFxData final : public LeadingFxBaseData {
public:
    static constexpr float kUvUnit = 0.02f, kMaxRate = 10'000;
    static constexpr int32_t kMaxPoints = 1000, kMaxRepeats = 10'000;

    LeadingExFxData() : LeadingFxBaseData(SfxType::LeadingEx) {}

    float polyPerSecond = 1;
    bool emitAtBegin = false;
    bool smoothShutdown = false;
    int32_t polyMovement = 0;
    std::string leadingTrack;
    float leadingStartAngle = 0; // not above the end angle
    float leadingEndAngle = 360; // the default is in degrees; Load converts it
    float noiseScale = 0;
    float noiseDensity = 0;
    float polyLifeStart = 3;
    float polyLifeEnd = 3;
    float polyStartTime = 0; // at most polyLifeStart, together with polyEndTime
    float polyEndTime = 0;
    float polyMaxSize = 1;
    float polyMinSize = 1;
    float trackMaxScale = 1;
    float trackMinScale = 1;
    int32_t trackMaxRepeat = 1;
    int32_t trackMinRepeat = 1;
    float polyMinLength = 0.5f;
    float polyMaxLength = 1.5f;
    float shakeOffset = 0;
    bool shakeSmooth = true;
    int32_t polyCount = 50;
    float sprSpeed = 1;
    int32_t textureClockRotate = 0;
    int32_t textureStyle = 0;
    float lenUvScale = kUvUnit; // the file's value times kUvUnit
    int32_t colorType = 0;
    ColorKeyCurve colorFrame;

private:
    bool Load(const utils::XmlDoc &element) override;
};

// A trail.
class PolytubeFxData final : public GeometrySfxBaseData {
public:
    static constexpr int32_t kMaxSamples = 100; // between two nodes

    PolytubeFxData() : GeometrySfxBaseData(SfxType::PolyTube) {}

    float trailWidth = 1;
    float trailLength = 60;
    float sectionLifespan = 2;
    int32_t alignment = 0;
    int32_t texStyle = 0;
    int32_t colorStyle = 1;
    int32_t parentLevel = 0;
    float nodeLen = 0; // 0: a tenth of the width
    int32_t textureClockRotate = 0;
    bool textureFlip = false;
    int32_t midIntrpSum = 0;
    float earlierTime = 0;
    float shakeLife = 1.5f;
    float shakeFreq = 3;
    float sprSpeedRate = 1;
    bool isSprBlend = false;
    math3d::Vector3 windStrength;
    ColorKeyCurve colorFrame;
    KeyCurve distFrame;
    KeyCurve lenUvScale;

private:
    bool Load(const utils::XmlDoc &element) override;
};

// A trail that is flung outwards.
class PolytubeExFxData final : public GeometrySfxBaseData {
public:
    PolytubeExFxData() : GeometrySfxBaseData(SfxType::PolyTubeEx) {}

    int32_t parentLevel = 0;
    float sectionLifespan = 2;
    float sectionMaxLen = 2;
    float width = 1;
    int32_t alignment = 0;
    int32_t textureClockRotate = 0;
    bool textureFlip = false;
    int32_t texStyle = 0;
    float sprSpeedRate = 1;
    float inertiaInit = 0;
    float speedFalloff = 0;
    float centrifuge = 0;
    math3d::Vector3 windStrength;
    int32_t colorStyle = 1;
    ColorKeyCurve colorFrame;
    float shakeFreq = 3;
    KeyCurve distFrame;
    float lenUvScale = 0.1f;

private:
    bool Load(const utils::XmlDoc &element) override;
};

} // namespace kivo::world
