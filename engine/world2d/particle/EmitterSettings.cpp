/*
 * Describes the settings of an emitter in one table, and uses that table to read them from an XML
 * element and to write them to one. Both directions walk through the rows and let the type of the
 * member choose the matching function of Attribute. Reading begins with the defaults, and writing
 * leaves out what equals them, so the two have to agree on the same defaults.
 */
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

// A new row is enough to have a setting loaded and saved, if Attribute has a Read and a Write for
// its type. A member without a row is silently lost when saving. The first name in a row is the
// one in files, so changing it makes existing files fall back to the default for that setting. The
// order of the rows is the order in which attributes are written.
constexpr EmitterSetting kTable[] = {
    {"RandSeed", "rand_seed", &S::randSeed,
     "int: With the same number, the emitter creates the same particles. Setting it starts again.", true},
    {"CycleType", "cycle_type", &S::cycleType,
     "int: What happens after emit_time. EMITTER_CYCLE_NONE stops emitting, and EMITTER_CYCLE_LOOP starts again with "
     "the same random numbers."},
    {"ParticlePerSec", "particle_per_sec", &S::particlePerSec, "int: The number of new particles per second."},
    {"LifeTimeMin", "life_time_min", &S::lifeTimeMin, "float: The shortest life of a particle in milliseconds."},
    {"LifeTimeMax", "life_time_max", &S::lifeTimeMax, "float: The longest life of a particle in milliseconds."},
    {"SpeedMin", "speed_min", &S::speedMin, "float: The lowest speed of a new particle in units per second."},
    {"SpeedMax", "speed_max", &S::speedMax, "float: The highest speed of a new particle in units per second."},
    {"EmitDirection", "emit_dir", &S::emitDirection,
     "float: The direction of new particles in radians, clockwise. 0 is right."},
    {"SpreadRange", "spread_range", &S::spreadRange,
     "float: By how many radians the direction can differ from emit_dir, to both sides."},
    {"RadialAccelMin", "radial_accel_min", &S::radialAccelMin,
     "float: The lowest acceleration away from the emitter, in units per second squared."},
    {"RadialAccelMax", "radial_accel_max", &S::radialAccelMax,
     "float: The highest acceleration away from the emitter, in units per second squared."},
    {"TangentialAccelMin", "tangential_accel_min", &S::tangentialAccelMin,
     "float: The lowest acceleration around the emitter, clockwise, in units per second squared."},
    {"TangentialAccelMax", "tangential_accel_max", &S::tangentialAccelMax,
     "float: The highest acceleration around the emitter, clockwise, in units per second squared."},
    {"GravityDir", "gravity_dir", &S::gravityDir,
     "float: The direction of gravity in radians, clockwise. 0 is right. At first it points down."},
    {"GravityMin", "gravity_min", &S::gravityMin, "float: The lowest gravity in units per second squared."},
    {"GravityMax", "gravity_max", &S::gravityMax, "float: The highest gravity in units per second squared."},
    {"StartSize", "start_size", &S::startSize, "float: Half the width of a new particle."},
    {"EndSize", "end_size", &S::endSize, "float: Half the width of a particle at the end of its life."},
    {"SizeVar", "size_var", &S::sizeVar,
     "float: How different new particles are in size. With 0 all have start_size, and with 1 any size up to end_size."},
    {"StartSpin", "start_spin", &S::startSpin, "float: The rotation of a new particle in radians, clockwise."},
    {"EndSpin", "end_spin", &S::endSpin, "float: The rotation of a particle at the end of its life."},
    {"SpinVar", "spin_var", &S::spinVar,
     "float: How different new particles are in rotation. With 0 all have start_spin, and with 1 any rotation up to "
     "end_spin."},
    {"StartColor", "start_color", &S::startColor, "int: The color of a new particle, as 0xAARRGGBB."},
    {"EndColor", "end_color", &S::endColor, "int: The color of a particle at the end of its life, as 0xAARRGGBB."},
    {"ColorVar", "color_var", &S::colorVar,
     "float: How different new particles are in color. With 0 all have start_color, and with 1 any color up to "
     "end_color."},
    {"BlendMode", "blend_mode", &S::blendMode,
     "int: BLEND_MODE_ALPHA or BLEND_MODE_ADDATIVE. With any other number, particles are opaque."},
    {"FollowMode", "follow_mode", &S::followMode,
     "int: Whether particles move with the emitter: FOLLOW_EMITTER or NOT_FOLLOW_EMITTER. A change removes all "
     "particles."},
    {"EmitTime", "emit_time", &S::emitTime,
     "float: For how many milliseconds new particles appear. Setting it starts again.", true},
};

// Reads and writes one attribute of an element, for each type of setting.
struct Attribute {
    // Only a reference, so an Attribute must not outlive the element. Here each one is a temporary
    // that is gone after a single read or write.
    const XmlDoc &element;
    const char *name;

    // The value is passed both as the result and as the fallback, so a missing attribute leaves it
    // as it was.
    void Read(int32_t &value) const { element->GetAttributeInt("", name, value, value); }
    void Read(uint32_t &value) const { element->GetAttributeUInt("", name, value, value); }
    void Read(Color32 &value) const { element.GetColor32("", name, value, value); }
    // Goes through a local variable, so that a number that is refused never reaches the setting.
    // An infinite LifeTimeMax, for example, is logged and the default remains.
    void Read(float &value) const {
        float read;
        element->GetAttributeFloat("", name, read, value);
        if (Accepts(read)) value = read;
    }
    // Both components are taken or neither, so a vector never mixes a new x with a default y. If x
    // is refused, y is not tested, and there is only one message.
    void Read(Vector2 &value) const {
        Vector2 read;
        element.GetVector2("", name, read, value);
        if (Accepts(read.x) && Accepts(read.y)) value = read;
    }
    // Logs as well as tests, so call it once per number. One NaN among the settings could spread
    // through velocities and positions into the bounds of the emitter.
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

// The table is a constant that exists as long as the program, so the span may be kept.
std::span<const EmitterSetting> GetEmitterSettingTable() { return kTable; }

EmitterSettings EmitterSettings::Read(const XmlDoc &element) {
    EmitterSettings settings;
    for (const EmitterSetting &row : kTable)
        std::visit([&](auto member) { Attribute{element, row.attribute}.Read(settings.*member); }, row.member);
    return settings;
}

// Files hold only what differs from the defaults. Changing a default therefore also changes the
// effects saved before, wherever they relied on the old one.
void EmitterSettings::Write(const XmlDoc &element) const {
    // Being constexpr, this requires that all members can be initialized at compile time.
    static constexpr EmitterSettings defaults;
    for (const EmitterSetting &row : kTable)
        std::visit(
            [&](auto member) {
                // The comparison is exact, so even a float that differs in its last bit is
                // written.
                if (this->*member != defaults.*member) Attribute{element, row.attribute}.Write(this->*member);
            },
            row.member);
}

} // namespace kivo::world2d
