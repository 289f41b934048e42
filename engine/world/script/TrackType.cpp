// world.track, and the tracks of scenes and objects.

#include "engine/script/Extend.h"
#include "engine/script/Mistakes.h"
#include "engine/scriptmodules/MathValues.h"
#include "engine/world/World.h"
#include "engine/world/objects/OrderedSet.h"
#include "engine/world/script/PyScene.h"
#include "engine/world/script/PySpaceObject.h"
#include "engine/world/script/WorldModule.h"
#include "engine/world/space/Transform.h"
#include "engine/world/track/ITrack.h"

namespace kivo::world {

using namespace python;
using common::LogWarning;
using math3d::Matrix;

namespace {

// Keeps a reference to its track from initialization until it is deleted or the world shuts down.
struct PyTrack : WeakWrapper<ITrack> {
    // Besides giving the reference back, this takes the wrapper out of the holders. Otherwise
    // DropScriptTracks would later visit a deleted object.
    ~PyTrack() override { Drop(); }

    static OrderedSet<PyTrack> &GetHolders() {
        // The set is allocated once and never deleted. A wrapper that is destroyed late, while the
        // process exits, can therefore still remove itself from it.
        static auto &holders = *new OrderedSet<PyTrack>;
        return holders;
    }
    // Takes over the reference that the TrackPtr owned; from here on, Drop must give it back.
    // Dropping first matters when a script calls __init__ again on the same object: the former
    // track is released instead of leaking.
    void Take(TrackPtr track) {
        Drop();
        Attach(*track.release());
        GetHolders().Add(this);
    }
    // May be called repeatedly, and on a wrapper that never had a track, as Take does for a new
    // object. Detach then returns null and nothing is released, so each reference is given back
    // once. The wrapper is detached before Release, so it no longer points to a track that this
    // call may destroy.
    void Drop() {
        if (ITrack *track = Detach()) track->Release();
        GetHolders().Remove(this);
    }
    void RaiseDestroyed(Use) const { Raise(PyExc_RuntimeError, "Invalid track!"); }
};

// Accepts either a path or a type code. Anything else returns null, which Create turns into a
// ValueError. That includes integers outside 0 to 65535, so -1 and 65536 are rejected before the
// cast to TrackType.
TrackPtr MakeTrack(IWorld &world, PyObject *source) {
    // A text is only ever treated as a path. If loading fails, that result is returned and no type
    // code is tried.
    if (const ScriptText path{source}) return world.LoadTrack(path);
    const bool isTypeCode = PyInt_Check(source) && std::in_range<uint16_t>(PyInt_AS_LONG(source));
    return isTypeCode ? world.CreateTrack(TrackType(PyInt_AS_LONG(source))) : nullptr;
}

void Create(PyTrack &self, PyObject *source) {
    // RequireWorld fails once CloseWorldModule has run. This keeps scripts from creating tracks
    // after DropScriptTracks has made its only pass over the holders. If making the track fails,
    // Take is not reached and the wrapper keeps the track it had.
    TrackPtr track = MakeTrack(RequireWorld(), source);
    if (!track) Raise(PyExc_ValueError, "Track not found!");
    self.Take(std::move(track));
}

// --- The motion

const Transform &Sample(ITrack &self, float time) {
    // Sampling moves the track itself to this time and leaves it there. The result refers to the
    // track's current transform, so callers must copy what they need before they sample again, as
    // the four functions below do.
    self.SetTime(time);
    return self.GetTransform();
}

Matrix GetTransform(ITrack &self, float time) {
    Matrix matrix;
    Sample(self, time).ToMatrix(matrix);
    return matrix;
}

Matrix GetRotation(ITrack &self, float time) {
    Matrix matrix; // the last element stays 0 as well
    // Only the axes are filled in, so position and scale are left out. Unlike GetKeyTransform,
    // this does not start from the identity.
    matrix.SetAxes(Sample(self, time).rotation);
    return matrix;
}

math3d::Vector3 GetPosition(ITrack &self, float time) { return Sample(self, time).position; }
math3d::Vector3 GetScale(ITrack &self, float time) { return Sample(self, time).scale; }

// --- The keys

Matrix GetKeyTransform(const ITrack &self, int key) {
    // The track writes into this matrix. Starting from the identity means that whatever it leaves
    // unwritten still reads as a neutral placement.
    Matrix matrix = math3d::kIdentity;
    self.GetKeyTransform(matrix, key);
    return matrix;
}

int AddKey(ITrack &self, float time) {
    const std::optional<uint16_t> key = self.AddKey(time);
    // The test is for the presence of a value, not for its being nonzero, so a key with index 0 is
    // returned as 0. Indices are 16 bits wide and cannot collide with -1.
    return key ? *key : -1;
}

void SetKeyTransform(ITrack &self, int key, const Matrix &transform) {
    // Valid indices run from 0 to the count minus 1: with three keys, 2 passes while 3 and -1
    // warn. The warning does not stop the call below.
    if (key < 0 || key >= self.GetKeyCount()) WarnAuthor("key %d not found: the track has %d", key, self.GetKeyCount());
    self.SetKeyTransform(key, transform);
}

void RemoveKey(ITrack &self, int key) {
    // A refused removal is recognized by an unchanged count, so the count must be taken before the
    // call. With two keys, removing key 1 leaves the count at 2 and causes the warning.
    const int count = self.GetKeyCount();
    self.RemoveKey(key);
    if (self.GetKeyCount() == count)
        WarnAuthor("cannot remove key %d of %d: the first key must stay, and at least two in total", key, count);
}

void SetKeyTime(ITrack &self, int key, float time) {
    // A refusal reaches the script only as a warning, not as an exception or a return value. With
    // keys at 0, 100 and 200, moving key 1 to 250 would pass its neighbor.
    if (!self.SetKeyTime(key, time))
        WarnAuthor("cannot set key %d of %d to %g: a key must stay between its neighbors, and the first at 0", key,
                   self.GetKeyCount(), double(time));
}

bool SetName(ITrack &self, const char *name) {
    self.SetName(name);
    return true;
}

constexpr Methods<PyTrack> kMethods = {
    Method<GetTransform>("get_transform", "get_transform(time) -> matrix\n"
                                          "Returns the placement at a time. All times are in milliseconds."),
    Method<GetPosition>("get_position", "get_position(time) -> vector\n"
                                        "Returns the position at a time."),
    Method<GetRotation>("get_rotation", "get_rotation(time) -> matrix\n"
                                        "Returns the rotation at a time."),
    Method<GetScale>("get_scale", "get_scale(time) -> vector\n"
                                  "Returns the scale at a time."),
    Method<&ITrack::BuildSpline>("build_spline", "build_spline()\n"
                                                 "Has no effect. Changes apply immediately."),
    Method<SetKeyTransform>("set_key_transform", "set_key_transform(idx, trans)\n"
                                                 "Sets the placement of a key."),
    Method<GetKeyTransform>("get_key_transform", "get_key_transform(idx) -> matrix\n"
                                                 "Returns the placement of a key."),
    Method<AddKey>("add_key",
                   "add_key(time) -> int\n"
                   "Adds a key without changing the motion, and returns its index, or -1 if this is not possible."),
    Method<RemoveKey>("remove_key", "remove_key(idx)\n"
                                    "Removes a key. The first one stays, and at least two."),
    Method<SetKeyTime>("set_key_time",
                       "set_key_time(idx, time)\n"
                       "Sets the time of a key, between those of its neighbors. The first one stays at 0."),
    Method<&ITrack::GetKeyTime>("get_key_time", "get_key_time(idx) -> float\n"
                                                "Returns the time of a key."),
    Method<&ITrack::GetKeyIndex>("get_key_index", "get_key_index(time) -> int\n"
                                                  "Returns the last key at or before a time."),
    Method<SetName>("set_name", "set_name(name) -> True\n"
                                "Sets the name of the track."),
    Method<&ITrack::GetKeyCount>("get_key_count", "get_key_count() -> int\n"
                                                  "Returns the number of keys."),
    Method<&ITrack::Save>(
        "save",
        "save(file_name) -> bool\n"
        "Saves the track. A relative path begins at the folder of game3d.set_resource_root, or at the current folder."),
};

constexpr Attributes<PyTrack> kAttributes = {
    Property<&ITrack::GetDuration, &ITrack::SetDuration, Loose<float>>(
        "duration", nullptr, "float: The length in milliseconds. Setting it has no effect on a track from a file."),
    Property<&ITrack::GetSplineType, &ITrack::SetSplineType, Loose<int>>("spline_type", nullptr,
                                                                         "int: Always -1. Setting it has no effect."),
};

// The TRACK_TYPE_ values are the codes that MakeTrack accepts in place of a path. The spline_type
// attribute reads as -1, so it equals none of the SPLINE_TYPE_ values.
constexpr Constant kConstants[] = {
    {"SPLINE_TYPE_LINE", 0},
    {"SPLINE_TYPE_TNS", 1},
    {"SPLINE_TYPE_UNKNOWN", 2},
    {"TRACK_TYPE_TRANSLATE", TrackType::Translate},
    {"TRACK_TYPE_ROTATE", TrackType::Rotate},
    {"TRACK_TYPE_SCALE", TrackType::Scale},
    {"TRACK_TYPE_DIRECTION", TrackType::Direction},
    {"TRACK_TYPE_LINE", TrackType::Line},
    {"TRACK_TYPE_CIRCLE", TrackType::Circle},
    {"TRACK_TYPE_CURVE_BOXED", TrackType::CurveBoxed},
    {"TRACK_TYPE_SAMPLED", TrackType::Sampled},
    {"TRACK_TYPE_SPLINE", TrackType::Spline},
};

// --- A scene's tracks, which are identified by their paths

bool CreateTrack(IScene &scene, const char *path) {
    // The path is the key for all later lookups, so a second track with the same path is turned
    // down before anything is loaded.
    if (scene.FindTrack(path)) {
        LogWarning("track with path %s already exists!", path);
        return false;
    }
    // The outcome of loading is not looked at. True means only that the scene did not have this
    // path before.
    scene.LoadTrack(path);
    return true;
}

// Logs a failed lookup, so callers need only test for null. They do not release the result, unlike
// PyTrack, which owns a reference to its track.
ITrack *FindSpecifiedTrack(const IScene &scene, const char *name) {
    ITrack *track = scene.FindTrack(name);
    if (!track) LogWarning("no specified track named %s was found!", name);
    return track;
}

// A wrong or dead object, or one without a node, raises an exception, while an unknown track name
// is only logged and returns False. The object is checked first, so its error appears even if the
// name is wrong too.
bool AttachToTrack(IScene &scene, PyObject *object, const char *name, Opt<float> transitTime) {
    if (!Instance<PySpaceObject>::Check(object)) Raise(PyExc_TypeError, "a space object is required!");
    const ISpaceObject *native = Instance<PySpaceObject>::Of(object).Get();
    if (!native) Raise(PyExc_RuntimeError, "Invalid space object!");
    ISpaceNode *node = native->GetSpaceNode();
    if (!node) Raise(PyExc_RuntimeError, "Space object doesn't have node!");

    ITrack *track = FindSpecifiedTrack(scene, name);
    if (!track) return false;
    node->AttachToTrack(track, {.blendTime = transitTime});
    // Success is judged by reading the track back from the node. If the track already moves object
    // A, attaching B leaves B's node with another track or none, and the script gets False.
    return node->GetTrack() == track; // a track that moves another object cannot be attached
}

bool PlayTrack(IScene &scene, const char *name) {
    ITrack *track = scene.FindTrack(name);
    if (track)
        track->Play();
    else
        LogWarning("no track named %s was found!", name);
    return track != nullptr;
}

bool PauseTrack(IScene &scene, const char *name) {
    ITrack *track = FindSpecifiedTrack(scene, name);
    if (track) track->Pause();
    return track != nullptr;
}

constexpr Methods<PyScene> kSceneMethods = {
    Method<CreateTrack, BadArguments<"create_track: invalid parameters">>(
        "create_track", "create_track(track_path) -> bool\n"
                        "Loads a track for the objects of the scene. Its path is its name. Returns False if the scene "
                        "has it already, and True even if the file cannot be loaded."),
    Method<AttachToTrack, BadArguments<"attach_to_track: invalid parameters">>(
        "attach_to_track", "attach_to_track(obj, track_name, transit_time = 0) -> bool\n"
                           "Moves an object along a track, from its start. transit_time is how long it takes to change "
                           "over from another track, in milliseconds. A track can move one object."),
    Method<PlayTrack, BadArguments<"play_track: invalid parameters">>("play_track",
                                                                      "play_track(track_name) -> bool\n"
                                                                      "Continues a track after pause_track."),
    Method<PauseTrack, BadArguments<"pause_track: invalid parameters">>("pause_track",
                                                                        "pause_track(track_name) -> bool\n"
                                                                        "Pauses a track, and the object on it."),
};

void DetachFromTrack(ISpaceObject &self) { PySpaceObject::RequireNode(self).DetachFromTrack(); }

constexpr Methods<PySpaceObject> kObjectMethods = {
    Method<DetachFromTrack>("detach_from_track", "detach_from_track()\n"
                                                 "Takes the object off its track. It stays where it is."),
};

} // namespace

// The scene and object methods extend types that other parts register, so AddSpaceObjectTypes and
// AddSceneType must run earlier, as they do in kParts.
bool AddTrackType(PyObject *module) {
    return AddType<PyTrack>(module, {.name = "world.track",
                                     .doc = "track(filename)\n"
                                            "A recorded way of position, rotation, and scale.",
                                     .methods = kMethods,
                                     .attributes = kAttributes,
                                     .init = Init<Create, "filename">,
                                     .text = "world.track"}) &&
           AddConstants(module, kConstants) && AddMethods<PyScene>(kSceneMethods) &&
           AddMethods<PySpaceObject>(kObjectMethods);
}

void DropScriptTracks() {
    // Each Drop removes its holder from the set being walked, so ForEach has to tolerate removal
    // of the current element. The Python objects live on without a track, and their destructors
    // later call Drop again with nothing left to release.
    PyTrack::GetHolders().ForEach([](PyTrack &holder) { holder.Drop(); });
}

} // namespace kivo::world
