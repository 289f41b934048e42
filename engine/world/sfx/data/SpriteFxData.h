/*
 * Holds the settings of a sprite effect, with defaults that Load overwrites from the file and
 * partly adjusts to each other.
 */
#pragma once

#include "engine/world/sfx/data/GeometrySfxBaseData.h"

namespace kivo::world {

// One picture.
class SpriteFxData final : public GeometrySfxBaseData {
public:
    SpriteFxData() : GeometrySfxBaseData(SfxType::Sprite) {}

    uint32_t dirType = 0;
    math3d::Vector3 direction = {0, 1, 0}; // unit vector
    float directionRotate = 0;
    float radius = 0;
    // Load clears it if the dirType cannot be drawn soft.
    bool softSprite = false;
    uint32_t sprWorkMode = 0;
    float sprSpeedRate = 1;
    bool randomStartSpr = false;
    int32_t sprStartIdx = 0;
    // Load clears it if there are no frames to blend.
    bool isSprBlend = false;
    float textureClockRotate = 0; // quarter turns in the file
    bool textureFlip = false;
    bool isDecal = false;
    float smoothStartTime = 0;
    float smoothStopTime = 0;
    float textureRatio = -1;
    // Starts with keys, while the two smoothing curves below start empty.
    ColorKeyCurve colorFrame = White();
    ColorKeyCurve smoothStartFrame;
    ColorKeyCurve smoothStopFrame;
    // Not a plain field: Load derives it from two attributes and isDecal.
    bool randomOrigRotate = false;
    TextureTrimInfo outline;

private:
    bool Load(const utils::XmlDoc &element) override;
    static ColorKeyCurve White();
};

} // namespace kivo::world
