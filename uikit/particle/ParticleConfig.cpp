/*
 * Translates the property list of a particle file into a ParticleConfig. parse() first checks the
 * count, then walks through a table of numbers with their variances, and finally reads the colors
 * and the remaining single values. Numbers pass through one function, which replaces missing or
 * unusable ones with 0.
 */
#include "uikit/particle/ParticleConfig.h"

#include "uikit/base/Utils.h"
#include "uikit/file/KeyReader.h"

namespace cocos2d {

namespace {

using C = ParticleConfig;

// The key of a variance ends with "Variance", or is a shorter one that editors write.
struct NumberKey {
    const char *key;
    float C::*value, C::*variance;
    // Tried only if the regular key is missing. Empty means that there is no second spelling.
    const char *shortVarianceKey = "";
};
// A number with a variance needs only a row here to be read. "angle", for example, also reads
// "angleVariance".
constexpr NumberKey kNumbers[] = {
    {"particleLifespan", &C::life, &C::lifeVar},
    {"angle", &C::angle, &C::angleVar},
    {"speed", &C::speed, &C::speedVar},
    {"radialAcceleration", &C::radialAccel, &C::radialAccelVar, "radialAccelVariance"},
    {"tangentialAcceleration", &C::tangentialAccel, &C::tangentialAccelVar, "tangentialAccelVariance"},
    {"startParticleSize", &C::startSize, &C::startSizeVar},
    {"finishParticleSize", &C::endSize, &C::endSizeVar},
    {"rotationStart", &C::startSpin, &C::startSpinVar},
    {"rotationEnd", &C::endSpin, &C::endSpinVar},
};

constexpr std::pair<const char *, float Color4F::*> kChannels[] = {
    {"Red", &Color4F::r}, {"Green", &Color4F::g}, {"Blue", &Color4F::b}, {"Alpha", &Color4F::a}};

} // namespace

std::optional<ParticleFile> ParticleFile::parse(const ValueMap &list, const std::string &file) {
    KeyReader keys(list, file);
    ParticleFile particles{.maxParticles = keys["maxParticles"].asInt(),
                           .textureFileName = keys["textureFileName"].asString()};
    if (list.empty() || particles.maxParticles < 0 || particles.maxParticles > kMaxParticles) return {};

    auto read = [&keys](const std::string &key, const std::string &otherKey = {}) {
        Value value = keys[key];
        if (value.isNull() && !otherKey.empty()) value = keys[otherKey];
        const float number = value.asFloat();
        // Infinity and NaN become 0, because they would spread through every calculation that uses
        // them.
        return std::isfinite(number) ? number : 0;
    };
    auto readColor = [&read](const std::string &key, Color4F &color, Color4F &variance) {
        for (const auto &[name, channel] : kChannels) {
            color.*channel = read(key + name);
            // Accepts both word orders: "startColorRedVariance", or else "startColorVarianceRed".
            variance.*channel = read(key + name + "Variance", key + "Variance" + name);
        }
    };

    ParticleConfig &config = particles.config;
    for (const NumberKey &number : kNumbers) {
        config.*number.value = read(number.key);
        config.*number.variance = read(std::string(number.key) + "Variance", number.shortVarianceKey);
    }
    readColor("startColor", config.startColor, config.startColorVar);
    readColor("finishColor", config.endColor, config.endColorVar);
    // A missing duration becomes 0 here, not the default DURATION_INFINITY. `sourcePosition` is
    // not read and stays at its default.
    config.duration = read("duration");
    config.gravity = {read("gravityx"), read("gravityy")};
    config.posVar = {read("sourcePositionVariancex"), read("sourcePositionVariancey")};
    // Blend factors are integers in the file's numbering, so they bypass read() and are translated
    // to those of the renderer.
    config.blendFunc = {utils::toHalBlendFactor(keys["blendFuncSource"].asInt()),
                        utils::toHalBlendFactor(keys["blendFuncDestination"].asInt())};
    return particles;
}

} // namespace cocos2d
