/*
 * Registers the script type world2d.particle on top of the space object type. Besides the methods
 * and the texture, each row of the emitter setting table becomes one script attribute, and the row
 * itself travels along as the closure, so one getter and one setter serve the whole table. The
 * row's member pointer picks the field, and the field's C++ type then picks the ToScript or
 * FromScript overload. A write works on a copy of the settings, which reaches the emitter only
 * after the conversion has succeeded.
 */
#include "engine/script/Mistakes.h"
#include "engine/world2d/World2D.h"
#include "engine/world2d/particle/Emitter2D.h"
#include "engine/world2d/script/QuadMembers.h"

#include <cmath>

namespace kivo::world2d {

using namespace python;
using math3d::Color32;
using math3d::Vector2;

namespace {

using PyParticle = PyObject2D<Emitter2D>;

// BeginInit is evaluated first, so a second __init__ or a closed world raises before an emitter is
// created.
void Create(PyParticle &self, Opt<const char *> name) { Adopt(self, self.BeginInit().CreateEmitter(name)); }

// --- The settings, by their types. Scripts see the direction as an angle

float ToScript(float value) { return value; }
int32_t ToScript(int32_t value) { return value; }
int32_t ToScript(uint32_t value) { return ToSigned(value); }
int32_t ToScript(Color32 value) { return ToSigned(value.value); }
// Inverse of the Vector2 overload of FromScript: (0, 1) gives about 1.571. A zero vector has no
// angle, so it reads as atan2(-1, 0), about -1.571, instead of the 0 that atan2(0, 0) would
// return.
float ToScript(Vector2 value) { return value == Vector2() ? std::atan2(-1.f, 0.f) : std::atan2(value.y, value.x); }

// Takes the fields without an overload of their own. For float and Vector2 the plain functions
// below win, because a non-template is preferred on an equal match. The value is read as 32
// unsigned bits first, so 0xFFFFFFFF lands in an int32_t field as -1.
template <class Whole>
void FromScript(Whole &out, PyObject *value) {
    out = Whole(ReadValue<uint32_t>(value, "a long or int is required!"));
}
void FromScript(float &out, PyObject *value) { out = RequireFinite(ReadValue<float>(value)); }
// Stores a vector of length 1, so only the angle survives, and it reads back within -pi to pi:
// 4.712 (three quarters of a turn) comes back as about -1.571.
void FromScript(Vector2 &out, PyObject *value) {
    const float angle = RequireFinite(ReadValue<float>(value));
    out = {std::cos(angle), std::sin(angle)};
}

// Python expects null from a getter that failed, and C++ exceptions must not cross into it, so the
// whole body is a try block.
PyObject *GetSetting(PyObject *self, void *row) try {
    const EmitterSettings &settings = NativeOf(Instance<PyParticle>::Of(self)).GetSettings();
    return std::visit([&](auto member) { return MakeValue(ToScript(settings.*member)).Release(); },
                      static_cast<const EmitterSetting *>(row)->member);
} catch (const ScriptException &) {
    return nullptr;
}

int SetSetting(PyObject *self, PyObject *value, void *closure) try {
    const auto &row = *static_cast<const EmitterSetting *>(closure);
    Emitter2D &emitter = NativeOf(Instance<PyParticle>::Of(self));
    // Python passes null when a script deletes the attribute. None stands in for it, because
    // PyInt_Check below reads the type of the object and needs a real one.
    if (!value) value = Py_None;
    // Two variants are equal only if they hold the same member type and the same member. For
    // cycleType a Python long is refused here, although FromScript's own message would allow one.
    if (row.member == decltype(row.member)(&EmitterSettings::cycleType) && !PyInt_Check(value)) {
        common::LogError("int is needed!");
        Raise(PyExc_TypeError, "int is needed!");
    }
    // A copy, so that a value that fails to convert leaves the emitter as it was.
    EmitterSettings settings = emitter.GetSettings();
    std::visit([&](auto member) { FromScript(settings.*member, value); }, row.member);
    // Runs after a write to whichever setting, not just cycle_type. It does not correct the value.
    if (settings.cycleType != 0 && settings.cycleType != EmitterSettings::kCycleLoop)
        WarnAuthor("unknown cycle_type %d", settings.cycleType);
    emitter.SetSettings(settings);
    // Comes after SetSettings, so that the restart already uses the new value.
    if (row.restarts) emitter.Reset();
    return 0;
} catch (const ScriptException &) {
    return -1;
}

// These two accept any arguments, and ignore them.
void Reset(Self<PyParticle> self, Arguments) { self->Reset(); }
std::string SaveToString(Self<PyParticle> self, Arguments) { return self->SaveToString(); }

Ref GetTexture(Emitter2D &self) { return WrapTexture(self.GetTexture()); }

constexpr Methods<PyParticle> kMethods = {
    Method<Reset>("reset", "reset()\n"
                           "Emits from the start again, with the same random numbers. Particles that are there stay."),
    Method<&Emitter2D::LoadFromFile>("load_from_file", "load_from_file(file) -> bool\n"
                                                       "Loads the settings from a file."),
    Method<&Emitter2D::LoadFromString>("load_from_str", "load_from_str(str) -> bool\n"
                                                        "Loads the settings from a string of XML."),
    Method<&Emitter2D::SaveToFile>("save_to_file",
                                   "save_to_file(file) -> bool\n"
                                   "Saves the settings. The path is one of the computer, not of the game's files."),
    Method<SaveToString>("save_to_str", "save_to_str() -> str\n"
                                        "Returns the settings as XML."),
};

constexpr Attributes<PyParticle> kAttributes = {
    Property<GetTexture, &Emitter2D::SetTexture>("texture", kWantsTexture, "texture: The picture of the particles."),
};

} // namespace

bool AddParticleType(PyObject *module) {
    TypeSpec<PyParticle> spec = {.name = "world2d.particle",
                                 .doc = "particle([name])\n"
                                        "Emits particles, such as sparks or smoke.",
                                 .methods = kMethods,
                                 .attributes = kAttributes,
                                 .init = Init<Create>,
                                 .text = "world2d.particle"};
    // The rows are appended to the texture entry before AddType sees the spec. The type keeps the
    // address of each row and reads it at every access, so the table must outlive the type. The
    // casts are there because Python's attribute entries take non-const pointers; GetSetting and
    // SetSetting read the row as const again.
    for (const EmitterSetting &row : GetEmitterSettingTable())
        spec.attributes.entries.push_back({const_cast<char *>(row.scriptName), GetSetting, SetSetting,
                                           const_cast<char *>(row.meaning), const_cast<EmitterSetting *>(&row)});
    return AddType<PyParticle, PySpaceObject2D>(module, spec);
}

} // namespace kivo::world2d
