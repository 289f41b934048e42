#pragma once

#include "uikit/base/Color.h"
#include "uikit/base/Geometry.h"
#include "uikit/base/Value.h"
#include "uikit/render/BlendFunc.h"

#include <optional>

namespace cocos2d {

// How particles start and how they change. Each particle gets a random value that differs from the base value by up to
// the variance, evenly distributed. Lengths are in points, and times in seconds. The angle is in degrees
// counterclockwise from +x; spins are in degrees clockwise.
struct ParticleConfig {
    static constexpr float DURATION_INFINITY = -1;
    static constexpr float START_SIZE_EQUAL_TO_END_SIZE = -1; // a value for `endSize`

    float duration = DURATION_INFINITY; // of the emission
    float life = 0, lifeVar = 0;
    Vec2 sourcePosition, posVar;
    float angle = 0, angleVar = 0;
    float speed = 0, speedVar = 0;
    Vec2 gravity;
    float radialAccel = 0, radialAccelVar = 0;         // away from the emitter
    float tangentialAccel = 0, tangentialAccelVar = 0; // counterclockwise around it
    float startSize = 0, startSizeVar = 0, endSize = 0, endSizeVar = 0;
    float startSpin = 0, startSpinVar = 0, endSpin = 0, endSpinVar = 0;
    Color4F startColor, startColorVar, endColor, endColorVar;
    BlendFunc blendFunc = BlendFunc::ALPHA_NON_PREMULTIPLIED;
};

// The content of a particle file. The file is a property list, in which missing numbers are 0.
struct ParticleFile {
    // About 40 MB.
    static constexpr int kMaxParticles = 250000;

    // Empty if the list is empty, or if the count is negative or above the limit. Misspelled keys are logged with the
    // name `file`.
    static std::optional<ParticleFile> parse(const ValueMap &list, const std::string &file);

    int maxParticles = 0;
    ParticleConfig config;
    std::string textureFileName; // relative to the folder of the file
};

} // namespace cocos2d
