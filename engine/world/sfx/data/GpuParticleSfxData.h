/*
 * Holds the settings of a particle record together with the voxel textures it refers to. Load
 * fills the fields and calls LoadVoxels when the record names a voxel texture. The initializers
 * are the values that stay when a field is not read.
 */
#pragma once

#include "engine/world/sfx/data/GeometrySfxBaseData.h"

namespace kivo::world {

// Particles driven by vector fields and voxels. The record is read, but no effect draws it.
class GpuParticleSfxData final : public GeometrySfxBaseData {
public:
    GpuParticleSfxData() : GeometrySfxBaseData(SfxType::GpuParticle) {}

    float emissionLifeSpan = 4;
    float fps = 100;
    bool onceEmit = false;
    uint32_t emissionType = 0;
    float radius = 100;
    float height = 100;
    float thick = 100;
    bool inside = true;
    uint32_t trackActionType = 0;
    float minVelocity = 0;
    float maxVelocity = 10;
    float acceleration = 0.98f;
    math3d::Vector3 accelerationDir = {0, -1, 0};
    float velocityFalloff = 1;
    math3d::Vector3 magnetPos;
    math3d::Vector3 orbitorPos;
    uint32_t vectorFieldType = 0;
    float vectorFieldSize = 1;
    uint32_t rotateType = 0;
    float rotateSpeed = 0;
    // Empty until Load, which puts in the curve of the file or a constant: the attribute's number,
    // else 0, 0 and 1 in this order.
    KeyCurve magnetStrength, orbitorStrength, vectorFieldStrength;

    // From the file "VoxelTexture" and its companions, whose names end in "info" and "skin".
    struct Voxels {
        // Both may be null after a successful Load: texture if none is named or it cannot be
        // loaded, skin also if hasSkin is false.
        render::TexturePtr texture, skin;
        int32_t size = 0, count = 0;
        math3d::Vector3 unit;
        bool hasSkin = false;
        std::string modelPath;
    } voxels;

    KeyCurve voxelTexRatio = ConstantCurve(0.f);
    float voxelAffectMinLife = 0;
    float voxelAffectMaxLife = 0;
    math3d::Vector3 voxelModelPos;
    int32_t voxelIndexMode = 0;
    std::string voxelModelAniName;
    float voxelModelAniTime = 0;
    float minSpriteLife = 4;
    float maxSpriteLife = 5;
    uint32_t spriteShapeType = 0;
    float minSpriteSize = 0.5f;
    float maxSpriteSize = 3;
    float spriteWidth = 1;
    float spriteHeight = 1;
    KeyCurve scaleFrame;
    float screenAlphaDist = 0;
    ColorKeyCurve colorFrame;

private:
    bool Load(const utils::XmlDoc &element) override;
    bool LoadVoxels(const std::string &path);
};

} // namespace kivo::world
