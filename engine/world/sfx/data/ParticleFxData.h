#pragma once

#include "engine/world/mesh/IMeshData.h"
#include "engine/world/sfx/SfxFileData.h"
#include "engine/world/sfx/data/EmitterData.h"
#include "engine/world/sfx/particles/LifeCurves.h"

namespace kivo::world {

// Particles that are quads.
class ParticlePolyFxData final : public EmitterData {
public:
    ParticlePolyFxData() : EmitterData(SfxType::ParticlePoly) {}

    uint32_t trackCacheType = 0;
    float updateRadius = -1;
    float minRadius = 10;
    float maxRadius = 10;
    uint32_t sprWorkMode = 0; // 2 without a sheet
    float sprSpeedRate = 1;
    bool isSprBlend = false;
    bool sprStartRandom = true;
    int32_t sprStartIdx = 0;
    bool softSprite = false;
    math3d::Vector3 particleDir = {0, 1, 0};
    uint32_t dirType = 0;
    bool textureFlip = false;
    float textureClockRotate = 0; // quarter turns in the file
    ColorKeyCurve colorFrame;
    ColorKeyCurve colorFramePar;
    KeyCurve spriteScaleFrame;
    KeyCurve spriteHeightFrame;
    int32_t scaleStyle = 0;
    float rotationSign = 1; // -1 if dirType is above 1; already applied to textureClockRotate
    KeyCurve hwRatio;
    KeyCurve sizeRatio; // spriteHeightFrame if scaleStyle is 1, otherwise hwRatio
    TextureTrimInfo outline;
    LifeCurves curves; // built from colorFramePar, spriteScaleFrame and sizeRatio

private:
    bool Load(const utils::XmlDoc &element) override;
};

// Particles that are models.
class ParticleModelFxData final : public EmitterData {
public:
    ParticleModelFxData() : EmitterData(SfxType::ParticleModel) {}

    std::string modelName;
    bool hookAsParticle = false; // emits copies of the model above the effect
    bool particleAnimate = false;
    float minModelSize = 1;
    float maxModelSize = 1;
    math3d::Vector3 spinAxis = {0, 1, 0};
    bool initRotation = true;
    KeyCurve alphaFrame;
    common::Held<IMeshData> mesh; // null if hookAsParticle is set, or if the file is missing
    int32_t transparentMode = 2;
    bool shaderCtrlEnable = false;
    int32_t postProcessKind = 0;
    SfxShaderComponent modelPostProcessComponent;

private:
    bool Load(const utils::XmlDoc &element) override;
};

// Particles that are effects.
class ParticleResData final : public EmitterData {
public:
    ParticleResData() : EmitterData(SfxType::ParticleRes) {}

    float minScale = 1;
    float maxScale = 1;
    std::string sfxName;
    math3d::Vector3 spinAxis = {0, 1, 0};
    bool initRotation = true;
    common::Held<SfxFileData> file; // null if missing, or if it contains this record's file

private:
    bool Load(const utils::XmlDoc &element) override;
};

// Particles that draw a ribbon behind them.
class ParticlePolyTubeFxData final : public EmitterData {
public:
    static constexpr uint32_t kMaxSteps = 1000;

    ParticlePolyTubeFxData() : EmitterData(SfxType::ParticlePolyTube) {}

    uint32_t steps = 5;
    float stepFrameCount = 0.1667f; // seconds
    float minRadius = 10;
    float maxRadius = 10;
    uint32_t scaleStyle = 0;
    KeyCurve widthScaleFrame;
    uint32_t dirType = 0;
    math3d::Vector3 polytubeDir = {0, 1, 0};
    ColorKeyCurve colorFrame;
    uint32_t textureClockRotate = 0;
    float sprSpeedRate = 1;
    uint32_t sprWorkMode = 1;

private:
    bool Load(const utils::XmlDoc &element) override;
};

} // namespace kivo::world
