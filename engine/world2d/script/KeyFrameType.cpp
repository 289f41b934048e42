/*
 * Gives scripts a single key for a track or a color effect. The key is a variant whose kind is
 * chosen by Create, and the add_frame method of an animation takes it from there. The attributes
 * reach it through TimeOf, TransformOf and ColorOf, which raise an error if the key is of a kind
 * without that value. GetParts and SetParts turn a key frame into a tuple of plain values and
 * back.
 */
#include "engine/math3d/Angles.h"
#include "engine/scriptmodules/MathValues.h"
#include "engine/world2d/script/PyKeyFrame.h"
#include "engine/world2d/script/ScriptTypes.h"

#include <cmath>

namespace kivo::world2d {

using namespace python;
using math3d::Quaternion;
using math3d::Vector2;
using math3d::Vector3;

namespace {

constexpr char kUnknownKind[] = "unknown keyframe type";

void Create(PyKeyFrame &self, PyObject *kind) {
    BeginInit(Instance<PyKeyFrame>::ObjectOf(self), self.wasInitialised);
    if (PyInt_Check(kind)) {
        if (PyInt_AS_LONG(kind) == PyKeyFrame::TrackKind)
            self.key = TrackKeyFrame();
        else if (PyInt_AS_LONG(kind) == PyKeyFrame::ColorKind)
            self.key = ColorKeyFrame();
        else
            Raise(PyExc_RuntimeError, kUnknownKind);
    }
    // Set last, so a call that fails with an unknown number does not count as an initialisation.
    self.wasInitialised = true;
}

// The setters read their values themselves, so that a wrong kind of key frame is reported before a wrong value.

float &TimeOf(PyKeyFrame &self) {
    // Both kinds have a time of their own, so each is tried. The error remains for a variant that
    // holds neither.
    if (auto *key = std::get_if<TrackKeyFrame>(&self.key)) return key->time;
    if (auto *key = std::get_if<ColorKeyFrame>(&self.key)) return key->time;
    Raise(PyExc_RuntimeError, kUnknownKind);
}

// `part` is only used in the error message, and names the attribute that the script tried to
// reach.
Transform2D &TransformOf(PyKeyFrame &self, const char *part) {
    auto *key = std::get_if<TrackKeyFrame>(&self.key);
    if (!key) Raise(PyExc_RuntimeError, "only track key frame can operate on %s", part);
    return key->transform;
}

math3d::Color32 &ColorOf(PyKeyFrame &self) {
    auto *key = std::get_if<ColorKeyFrame>(&self.key);
    if (!key) Raise(PyExc_RuntimeError, "only sfxcolor key frame can operate on color");
    return key->color;
}

void SetTime(PyKeyFrame &self, PyObject *value) {
    float &time = TimeOf(self);
    time = ReadValue<float>(value, "a number is required!");
}

template <auto part, Literal name>
Vector2 GetPair(PyKeyFrame &self) {
    const Vector3 &vector = TransformOf(self, name.text).*part;
    return {vector.x, vector.y};
}
template <auto part, Literal name>
void SetPair(PyKeyFrame &self, PyObject *value) {
    Vector3 &vector = TransformOf(self, name.text).*part;
    const Vector2 &pair = ReadValue<Vector2>(value);
    // Scripts see two components only, so z is kept. Setting a scale of (1, 1, 1) to (2, 3) gives
    // (2, 3, 1).
    vector = {pair.x, pair.y, vector.z};
}

float GetAngle(PyKeyFrame &self) {
    const Quaternion &turn = TransformOf(self, "Rotation").rotation; // about z, see SetAngle
    // A turn by an angle a about z has sin(a/2) in z and cos(a/2) in w, so this doubles the half
    // angle. The result can reach a full turn either way, and the next step brings it back: a
    // stored 270 degrees has z = 0.707 and w = -0.707, gives 270 here, and is returned as -90, in
    // radians.
    const float angle = 2 * std::atan2(turn.z, turn.w);
    // A half turn keeps its sign, although rounding may make it slightly larger.
    return std::abs(angle) > math3d::kPi + math3d::kTolerance ? std::remainder(angle, math3d::kTurn) : angle;
}
void SetAngle(PyKeyFrame &self, PyObject *value) {
    Transform2D &transform = TransformOf(self, "Rotation");
    // Replaces the whole rotation, so z and w alone describe it, as GetAngle expects.
    transform.rotation = TurnAboutZ(ReadValue<float>(value, "a Float is required!"));
}

float GetShear(PyKeyFrame &self) { return TransformOf(self, "shear").shear; }
void SetShear(PyKeyFrame &self, PyObject *value) {
    Transform2D &transform = TransformOf(self, "shear");
    transform.shear = ReadValue<float>(value);
}

PyObject *GetColor(PyKeyFrame &self) { return PyInt_FromLong(ColorOf(self).value); }
void SetColor(PyKeyFrame &self, PyObject *value) {
    math3d::Color32 &color = ColorOf(self);
    if (PyLong_Check(value) && PyLong_AsUnsignedLong(value) > UINT32_MAX) {
        // A negative number, or one too large for an unsigned long, has already set a Python
        // error, which is passed on. Where unsigned long has 64 bits, 0x100000000 converts without
        // an error and needs the one below.
        if (PyErr_Occurred()) RaisePending();
        Raise(PyExc_OverflowError, "long int too large to convert");
    }
    color = ReadValue<uint32_t>(value, "a long or int is required!");
}

template <class Key>
Key GetKey(const PyKeyFrame &self) {
    const auto *key = std::get_if<Key>(&self.key);
    return key ? *key : Key();
}
// Returns the values of both kinds. The kind that this key frame is not has its defaults.
Ref GetParts(const PyKeyFrame &self) {
    const auto track = GetKey<TrackKeyFrame>(self);
    const auto color = GetKey<ColorKeyFrame>(self);
    const Transform2D &transform = track.transform;
    // The eight values have to stay in the order of the parameters of SetParts. The first is the
    // index in the variant, which SetParts compares with TrackKind and ColorKind, so these
    // constants must match the order of the variant's types.
    return MakeTuple(self.key.index(), track.time, transform.position, transform.rotation, transform.scale,
                     transform.shear, color.time, color.color.value);
}
void SetParts(PyKeyFrame &self, int kind, float trackTime, const Vector3 &position, const Quaternion &rotation,
              const Vector3 &scale, float shear, float colorTime, uint32_t color) {
    // Counts as an initialisation, since Create need not have run on this object. A kind that is
    // neither of the two leaves the key as it was.
    self.wasInitialised = true;
    if (kind == PyKeyFrame::TrackKind) self.key = TrackKeyFrame{trackTime, {position, rotation, scale, shear}};
    if (kind == PyKeyFrame::ColorKind) self.key = ColorKeyFrame{colorTime, color};
}

// The error texts are null here because the setters read their values themselves and bring their
// own.
constexpr Attributes<PyKeyFrame> kAttributes = {
    Property<TimeOf, SetTime>("time", nullptr, "float: The time in milliseconds."),
    Property<GetPair<&Transform2D::position, "pos">, SetPair<&Transform2D::position, "pos">>(
        "pos", nullptr, "vector2: The position. Only the differences between keys count."),
    Property<GetPair<&Transform2D::scale, "scale">, SetPair<&Transform2D::scale, "scale">>(
        "scale", nullptr, "vector2: The factors for width and height."),
    Property<GetAngle, SetAngle>("rot", nullptr,
                                 "float: The rotation in radians. A track turns the shorter way from key to key."),
    Property<GetShear, SetShear>("shear", nullptr, "float: Stored, and without effect."),
    Property<GetColor, SetColor>("color", nullptr, "int: The color as 0xAARRGGBB."),
};

} // namespace

bool AddKeyFrameType(PyObject *module) {
    return AddType<PyKeyFrame>(module, {.name = "world2d.keyframe",
                                        .doc = "keyframe(type)\n"
                                               "A key for add_frame. The type is KEYFRAME_TRACK or KEYFRAME_SFXCOLOR.",
                                        .attributes = kAttributes,
                                        .init = Init<Create>,
                                        .text = "world2d.keyframe",
                                        .parts = Parts<GetParts, SetParts>});
}

} // namespace kivo::world2d
