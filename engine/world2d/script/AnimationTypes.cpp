// world2d.track and world2d.sfxcolor.
#include "engine/script/Counted.h"
#include "engine/script/Mistakes.h"
#include "engine/world2d/anim/SfxColor.h"
#include "engine/world2d/anim/Track2D.h"
#include "engine/world2d/script/CountEvents.h"
#include "engine/world2d/script/PyKeyFrame.h"
#include "engine/world2d/script/PySpaceObject2D.h"

namespace kivo::world2d {

using namespace python;

namespace {

// The names of the two types in messages.
struct Words {
    // `noun` appears in the errors of attach_obj and detach_obj, `keyNoun` in that of add_frame,
    // and `eventName` becomes the type name of the registered events. The first two are equal for
    // a track, but not for the color effect.
    const char *noun, *keyNoun, *eventName;
};
template <class Animation>
constexpr Words kWords = {"track", "track", " Track2DEvent"};
template <>
constexpr Words kWords<SfxColor> = {"sfx", "sfxcolor", " SfxColorEvent"};

// Holds a counted reference and not the animation itself, because registered events share the
// animation with the script object.
template <class Animation>
struct PyAnimation : Counted<Animation> {
    void RaiseDestroyed(Use) const { RaiseUninitialised(Instance<PyAnimation>::ObjectOf(*this)); }
};

// Tells track(other) from track([name]) by trying the copy form first. track("a") also fits "O|s",
// with the string as `source`, but Own::Check refuses it, and the second parse reads "a" as the
// name. track() fails the first parse and leaves the name null. In track(other, "b") a copy is
// made, and "b" is not used.
template <class Animation>
void Create(PyAnimation<Animation> &self, Arguments arguments) {
    using Own = Instance<PyAnimation<Animation>>;
    PyObject *source = nullptr;
    const char *name = nullptr;
    // The type is checked only after a successful parse, since `source` may still be null
    // otherwise.
    const bool isCopy = arguments.TryParse("O|s", &source, &name) && Own::Check(source);
    if (!isCopy) arguments.Parse("|s", &name);
    BeginInit(Own::ObjectOf(self), self.Get());
    static_cast<Counted<Animation> &>(self) =
        Counted<Animation>::Take(isCopy ? new Animation(NativeOf(Own::Of(source))) : new Animation(name));
}

// --- Keys

std::optional<bool> NoneOrFalse(bool hasWorked) { return hasWorked ? std::nullopt : std::optional(false); }

// A key frame of the other kind raises an error: the variant then holds no Animation::Key, and
// get_if returns null.
template <class Animation>
std::optional<bool> AddFrame(Animation &self, PyObject *value) {
    const auto *key = std::get_if<typename Animation::Key>(&InstanceValue<PyKeyFrame>::Read(value, nullptr).key);
    if (!key) Raise(PyExc_RuntimeError, "Invalid args while add frame,not %s key frame!", kWords<Animation>.keyNoun);
    // Success gives None and failure gives False. Both count as false in a condition, so a script
    // has to compare the result with False itself.
    return NoneOrFalse(self.AddFrame(*key));
}

// The time is in the unit of keyframe.time, which is milliseconds.
template <class Animation>
std::optional<bool> RemoveFrame(Animation &self, Arg<float, "a float or int is required!"> time) {
    return NoneOrFalse(self.RemoveFrame(time));
}

// Takes the common base class, so that one function serves both script types. An empty optional
// means that there is no text, and becomes False instead of an empty string.
Ref SaveToString(Animation2D &self) {
    const std::optional<std::string> text = self.SaveToString();
    return text ? MakeValue(*text) : MakeValue(false);
}

// --- Object

template <class Animation>
bool Attach(Animation &self, PyObject *value) {
    // The order of the checks decides which error a script sees when several apply. An attached
    // animation that is given a wrong object reports the second attachment, not the object.
    const char *noun = kWords<Animation>.noun;
    const SpaceObject2D *object = FindObject2D(value);
    if (self.GetNode()) Raise(PyExc_RuntimeError, "attach twice to the same %s!", noun);
    if (!self.HasData()) Raise(PyExc_RuntimeError, "%s attach before init!", noun);
    // FindObject2D may return null, so this is tested before GetType is called. A scene is refused
    // with the same message.
    if (!object || object->GetType() == ObjectKind::Scene)
        Raise(PyExc_RuntimeError, "not space object was attach to %s!", noun);
    // The attachment is made through the node, so an object without one has nothing that could be
    // animated.
    if (!object->GetNode())
        Raise(PyExc_RuntimeError, "space object must first be add to canvas before attach to %s!", noun);
    object->GetNode()->Attach(self);
    return true;
}

template <class Animation>
bool Detach(Animation &self) {
    if (!self.GetNode()) Raise(PyExc_RuntimeError, "detach while no obj on the %s!", kWords<Animation>.noun);
    self.GetNode()->Detach(self);
    return true;
}

bool IsAttached(Animation2D &self) { return self.GetNode(); }

// --- Events

template <class Animation>
void RegisterEvent(Self<PyAnimation<Animation>> self, PyObject *callback, Opt<PyObject *> data,
                   Opt<bool, true> multiple) {
    RequireCallback(callback);
    // The lambda holds a copy of this reference, so the counter stays readable for as long as the
    // event exists. The same pointer serves as the owner, which is later compared by address.
    const auto animation = Counted<Animation>::Share(&*self);
    RegisterCountEvent(
        {kWords<Animation>.eventName, animation.Get(), 0, [animation] { return animation->GetEndCount(); }}, callback,
        self.Object(), data, multiple);
}

// Passes the same owner and the same topic 0 as RegisterEvent. If one of them changes, the other
// must follow, or the events are no longer found. A callback that is left out is null, and matches
// all events of this animation.
template <class Animation>
bool UnregisterEvent(Animation &self, Opt<PyObject *> callback) {
    RequireCallback(callback);
    return UnregisterCountEvents(&self, 0, callback);
}

template <class A>
constexpr const char *kResetText = "reset()\nStarts again with the first key. The object stays as it is.";
template <>
constexpr const char *kResetText<SfxColor> =
    "reset()\nStarts again with the first key. On its way back, it starts with the last one.";

// Instantiated once for each animation type. The entries with <A> or &A:: are bound to that type,
// while SaveToString and IsAttached work on the base class.
template <class A>
constexpr Methods<PyAnimation<A>> kMethods = {
    Method<&A::InitEdit>("init_edit",
                         "init_edit() -> bool\n"
                         "Prepares an empty list of keys, for add_frame. Returns False if there is a list."),
    Method<AddFrame<A>>("add_frame", "add_frame(keyframe) -> None or False\n"
                                     "Adds a copy of a keyframe, and starts again. Returns False if there is a key at "
                                     "this time, if the keys are shared, or before init_edit()."),
    Method<RemoveFrame<A>>(
        "remove_frame",
        "remove_frame(time) -> None or False\n"
        "Removes the key at a time, and starts again. Returns False if there is none, or if the keys are shared."),
    Method<&A::LoadFromFile>("load_from_file", "load_from_file(file) -> bool\n"
                                               "Loads the keys from a file."),
    Method<&A::LoadFromString>("load_from_str", "load_from_str(text) -> bool\n"
                                                "Loads the keys from a string of XML."),
    Method<&A::SaveToFile>("save_to_file", "save_to_file(file) -> bool\n"
                                           "Saves the keys. The path is one of the computer, not of the game's files."),
    Method<SaveToString>("save_to_str", "save_to_str() -> str or False\n"
                                        "Returns the keys as XML."),
    Method<Attach<A>>("attach_obj", "attach_obj(obj) -> True\n"
                                    "Starts to animate an object, which must be in a canvas."),
    Method<Detach<A>>("detach_obj", "detach_obj() -> True\n"
                                    "Stops animating its object."),
    Method<IsAttached>("is_attached", "is_attached() -> bool\n"
                                      "Returns whether it animates an object."),
    Method<&A::Reset>("reset", kResetText<A>),
    Method<RegisterEvent<A>>("register_event",
                             "register_event(callback, data = None, multiple = True)\n"
                             "Calls callback(self, data) at each end, or only once if multiple is False."),
    Method<UnregisterEvent<A>>(
        "unregister_event",
        "unregister_event([callback]) -> bool\n"
        "Ends the calls of register_event, or only those of one callback. Returns whether there were any."),
};

// A value outside the range only causes a warning and is stored all the same, so code that reads
// cycleType has to cope with unknown values.
void SetCycleType(Animation2D &self, CycleType type) {
    if (type < CycleType::None || type > CycleType::TurnBack) WarnAuthor("unknown cycle_type %d", int(type));
    self.cycleType = type;
}
void SetSpeed(Track2D &self, float speed) { self.SetSpeed(RequireFinite(speed)); }

constexpr Attributes<PyAnimation<Track2D>> kTrackAttributes = {
    Property<&Track2D::cycleType, SetCycleType>("cycle_type", "int is needed!",
                                                "int: What happens at the end: a TRACK_CYCLE_ constant."),
    Field<&Track2D::accumType>("accum_type", "int is needed!",
                               "int: What a new round adds to the one before: TRACK_ACCUM_ constants added up."),
    Field<&Track2D::attachType>("attach_type", "int is needed!",
                                "int: What the track changes: TRACK_ATTACH_ constants added up."),
    Field<&Track2D::isPlaying>("is_playing", "bool is needed!", "bool: False pauses the track."),
    Property<&Track2D::GetSpeed, SetSpeed>("speed_rate", "num is needed!", "float: The speed, where 1 is normal."),
};

// A wrong type raises RuntimeError with this text. The text is part of the type, which is why the
// entries below pass null where the track's entries have their message.
template <class T, Literal error>
using Strict = Arg<T, error, &PyExc_RuntimeError>;

constexpr Attributes<PyAnimation<SfxColor>> kColorAttributes = {
    Property<&SfxColor::cycleType, SetCycleType, Strict<CycleType, "int is needed!">>(
        "cycle_type", nullptr, "int: What happens at the end: an SFX_CYCLE_ constant."),
    Field<&SfxColor::attachType, Strict<int32_t, "int is needed!">>(
        "attach_type", nullptr, "int: What the effect changes: an SFXCOLOR_ATTACH_ constant."),
    Field<&SfxColor::isPlaying, Strict<bool, "bool is needed!">>("is_playing", nullptr,
                                                                 "bool: False pauses the effect."),
};

} // namespace

// Uses the same Create and method table templates as AddSfxColorType. Only the attributes and the
// texts are separate.
bool AddTrackType(PyObject *module) {
    return AddType<PyAnimation<Track2D>>(
        module,
        {.name = "world2d.track",
         .doc = "track([name])\ntrack(other)\n"
                "Moves, rotates, and scales an object along keyframes. track(other) shares the keys of another one.",
         .methods = kMethods<Track2D>,
         .attributes = kTrackAttributes,
         .init = Init<Create<Track2D>>,
         .text = "world2d.track"});
}

bool AddSfxColorType(PyObject *module) {
    return AddType<PyAnimation<SfxColor>>(
        module,
        {.name = "world2d.sfxcolor",
         .doc = "sfxcolor([name])\nsfxcolor(other)\n"
                "Changes the color of an object along keyframes. sfxcolor(other) shares the keys of another one.",
         .methods = kMethods<SfxColor>,
         .attributes = kColorAttributes,
         .init = Init<Create<SfxColor>>,
         .text = "world2d.sfxcolor"});
}

} // namespace kivo::world2d
