#pragma once

#include "uikit/base/Color.h"
#include "uikit/base/Geometry.h"
#include "uikit/base/Value.h"
#include "uikit/render/BlendFunc.h"

#include <optional>

namespace cocos2d {

// How particles are born and how they change. Each gets a value and up to its variance more or less, evenly spread.
// Points and seconds; the angle is in degrees counter-clockwise from +x, spins are in degrees clockwise.
struct ParticleConfig {
    static constexpr float DURATION_INFINITY = -1;
    static constexpr float START_SIZE_EQUAL_TO_END_SIZE = -1; // as the end size

    float duration = DURATION_INFINITY; // of the emission
    float life = 0, lifeVar = 0;
    Vec2 sourcePosition, posVar;
    float angle = 0, angleVar = 0;
    float speed = 0, speedVar = 0;
    Vec2 gravity;
    float radialAccel = 0, radialAccelVar = 0;         // away from the emitter
    float tangentialAccel = 0, tangentialAccelVar = 0; // counter-clockwise round it
    float startSize = 0, startSizeVar = 0, endSize = 0, endSizeVar = 0;
    float startSpin = 0, startSpinVar = 0, endSpin = 0, endSpinVar = 0;
    Color4F startColor, startColorVar, endColor, endColorVar;
    BlendFunc blendFunc = BlendFunc::ALPHA_NON_PREMULTIPLIED;
};

// A particle file: a property list, in which a number that is missing is 0.
struct ParticleFile {
    // Some 40 MB.
    static constexpr int kMaxParticles = 250000;

    // None for an empty list, and for a count below 0 or above the limit. The log names what is misspelt in `file`.
    static std::optional<ParticleFile> parse(const ValueMap &list, const std::string &file);

    int maxParticles = 0;
    ParticleConfig config;
    std::string textureFileName; // beside the file
};

} // namespace cocos2d
