#pragma once

#include "engine/math3d/Color.h"
#include "engine/math3d/Vector.h"

#include <span>
#include <variant>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::world2d {

// In the units of files and scripts. GetEmitterSettingTable explains each setting. All numbers are finite.
struct EmitterSettings {
    static constexpr int32_t kCycleLoop = 1, kFollow = 1;

    uint32_t randSeed = 0;
    int32_t cycleType = 0;
    uint32_t particlePerSec = 0;
    float lifeTimeMin = 0, lifeTimeMax = 0;
    float speedMin = 0, speedMax = 0;
    float emitDirection = 0, spreadRange = 0;
    float radialAccelMin = 0, radialAccelMax = 0;
    float tangentialAccelMin = 0, tangentialAccelMax = 0;
    math3d::Vector2 gravityDir{0, 1};
    float gravityMin = 0, gravityMax = 0;
    float startSize = 1, endSize = 1, sizeVar = 0;
    float startSpin = 0, endSpin = 0, spinVar = 0;
    math3d::Color32 startColor = 0xffffffff, endColor = 0xffffffff;
    float colorVar = 0;
    int32_t blendMode = 0;
    int32_t followMode = 0;
    float emitTime = 1e10f;

    // Missing and unreadable settings get their defaults. So do numbers that are not finite, which are logged as
    // errors.
    static EmitterSettings Read(const utils::XmlDoc &element);
    // Only writes settings that differ from their defaults.
    void Write(const utils::XmlDoc &element) const;
};

struct EmitterSetting {
    template <class... T>
    using MemberOf = std::variant<T EmitterSettings::*...>;

    const char *attribute; // in files
    const char *scriptName;
    MemberOf<float, int32_t, uint32_t, math3d::Color32, math3d::Vector2> member;
    const char *meaning;
    bool restarts = false; // setting a value resets the emitter
};

// In the order of files.
std::span<const EmitterSetting> GetEmitterSettingTable();

} // namespace kivo::world2d
