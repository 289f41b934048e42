#include "engine/world2d/particle/EmitterSettings.h"

#include "engine/common/log/LogPrint.h"
#include "engine/math3d/TextForms.h"
#include "engine/world2d/XmlFiles.h"

#include <cmath>

namespace kivo::world2d {

using math3d::Color32;
using math3d::Vector2;
using utils::XmlDoc;

namespace {

using S = EmitterSettings;

constexpr EmitterSetting kTable[] = {
    {"RandSeed", "rand_seed", &S::randSeed, "int; one seed gives the same particles. Setting it resets", true},
    {"CycleType", "cycle_type", &S::cycleType, "EMITTER_CYCLE_NONE, or EMITTER_CYCLE_LOOP: resets after emit_time"},
    {"ParticlePerSec", "particle_per_sec", &S::particlePerSec, "int; particles a second"},
    {"LifeTimeMin", "life_time_min", &S::lifeTimeMin, "the shortest life, ms"},
    {"LifeTimeMax", "life_time_max", &S::lifeTimeMax, "the longest life, ms"},
    {"SpeedMin", "speed_min", &S::speedMin, "the least speed at birth, units a second"},
    {"SpeedMax", "speed_max", &S::speedMax, "the greatest speed at birth, units a second"},
    {"EmitDirection", "emit_dir", &S::emitDirection, "radians from +x, in [0, 2 pi)"},
    {"SpreadRange", "spread_range", &S::spreadRange, "radians to either side of emit_dir, in [0, pi)"},
    {"RadialAccelMin", "radial_accel_min", &S::radialAccelMin, "away from the emitter at least, units / s^2"},
    {"RadialAccelMax", "radial_accel_max", &S::radialAccelMax, "away from the emitter at most, units / s^2"},
    {"TangentialAccelMin", "tangential_accel_min", &S::tangentialAccelMin, "round the emitter at least, units / s^2"},
    {"TangentialAccelMax", "tangential_accel_max", &S::tangentialAccelMax, "round the emitter at most, units / s^2"},
    {"GravityDir", "gravity_dir", &S::gravityDir, "radians from +x; pi / 2, downwards, at first"},
    {"GravityMin", "gravity_min", &S::gravityMin, "the least gravity, units / s^2"},
    {"GravityMax", "gravity_max", &S::gravityMax, "the greatest gravity, units / s^2"},
    {"StartSize", "start_size", &S::startSize, "half a particle's edge at birth"},
    {"EndSize", "end_size", &S::endSize, "half a particle's edge at death"},
    {"SizeVar", "size_var", &S::sizeVar, "0 to 1: how far towards end_size a particle may be born"},
    {"StartSpin", "start_spin", &S::startSpin, "a particle's angle at birth, radians"},
    {"EndSpin", "end_spin", &S::endSpin, "a particle's angle at death, radians"},
    {"SpinVar", "spin_var", &S::spinVar, "0 to 1: how far towards end_spin a particle may be born"},
    {"StartColor", "start_color", &S::startColor, "0xAARRGGBB at birth"},
    {"EndColor", "end_color", &S::endColor, "0xAARRGGBB at death"},
    {"ColorVar", "color_var", &S::colorVar, "0 to 1: how far towards end_color a particle may be born"},
    {"BlendMode", "blend_mode", &S::blendMode, "BLEND_MODE_ALPHA or BLEND_MODE_ADDATIVE; any other does not blend"},
    {"FollowMode", "follow_mode", &S::followMode, "NOT_FOLLOW_EMITTER or FOLLOW_EMITTER; a change ends all particles"},
    {"EmitTime", "emit_time", &S::emitTime, "for how long it emits, ms. Setting it resets", true},
};

// Reads and writes one attribute of an element, for each type of setting.
struct Attribute {
    const XmlDoc &element;
    const char *name;

    void Read(int32_t &value) const { element->GetAttributeInt("", name, value, value); }
    void Read(uint32_t &value) const { element->GetAttributeUInt("", name, value, value); }
    void Read(Color32 &value) const { element.GetColor32("", name, value, value); }
    void Read(float &value) const {
        float read;
        element->GetAttributeFloat("", name, read, value);
        if (Accepts(read)) value = read;
    }
    void Read(Vector2 &value) const {
        Vector2 read;
        element.GetVector2("", name, read, value);
        if (Accepts(read.x) && Accepts(read.y)) value = read;
    }
    bool Accepts(float value) const {
        if (!std::isfinite(value)) common::LogError("emiter setting %s is not finite, and is left out", name);
        return std::isfinite(value);
    }

    void Write(int32_t value) const { element->SetAttributeInt("", name, value); }
    void Write(uint32_t value) const { element->SetAttributeUInt("", name, value); }
    void Write(Color32 value) const { SetColorAttribute(element, name, value); }
    void Write(float value) const { element->SetAttributeFloat("", name, value); }
    void Write(Vector2 value) const { element->SetAttributeString("", name, math3d::Vector2ToString(value)); }
};

} // namespace

std::span<const EmitterSetting> GetEmitterSettingTable() { return kTable; }

EmitterSettings EmitterSettings::Read(const XmlDoc &element) {
    EmitterSettings settings;
    for (const EmitterSetting &row : kTable)
        std::visit([&](auto member) { Attribute{element, row.attribute}.Read(settings.*member); }, row.member);
    return settings;
}

void EmitterSettings::Write(const XmlDoc &element) const {
    static constexpr EmitterSettings defaults;
    for (const EmitterSetting &row : kTable)
        std::visit(
            [&](auto member) {
                if (this->*member != defaults.*member) Attribute{element, row.attribute}.Write(this->*member);
            },
            row.member);
}

} // namespace kivo::world2d
