// world.anim_ctrl, and the members of world.model that return one.

#include "engine/script/Extend.h"
#include "engine/world/script/ModelAnimMethods.h"

namespace kivo::world {

using namespace python;

namespace {

using Clock = utils::PlayClock;

// Controls the animations of one type of a model. Does not keep the model alive.
struct PyAnimCtrl {
    Ref model; // a weak reference
    int type = 0;

    // A control without a reference counts as None, like one whose wrapper is gone. A wrapper can
    // also be there without a native model. Raise does not return in any of these cases, so
    // callers get a reference that they can use without a check.
    IModel &GetModel() const {
        PyObject *wrapper = model ? PyWeakref_GET_OBJECT(model.Get()) : Py_None;
        IModel *native = wrapper == Py_None ? nullptr : Instance<PyModel>::Of(wrapper).Get();
        if (!native) Raise(PyExc_RuntimeError, "model has been destroy! ");
        return *native;
    }
    // Null for types other than AnimType::Skeletal.
    ModelSkeletal *GetCharacter() const {
        // Comes before the check of the type, so that a destroyed model raises for every type
        // instead of looking like a model without a character.
        IModel &native = GetModel();
        return AnimType(type) == AnimType::Skeletal ? ModelSkeletal::Of(&native) : nullptr;
    }
    // For the two types with at most one animation.
    utils::PlayClock *GetClock() const { return Model::Of(&GetModel())->GetAnimClock(AnimType(type)); }
    // Turns a name or an index into an index. The first check concerns names alone, so that an
    // unknown name raises TypeError, while a bad index gets as far as the second check and raises
    // ValueError.
    AnimIndex ResolveAnim(PyObject *value) const {
        if (ScriptText(value) && FindAnimArg(GetModel(), value) == kNoAnim)
            Raise(PyExc_TypeError, "anim name does not exists! model:[%s]", GetModel().GetName().c_str());
        const AnimIndex anim = ResolveAnimArg(GetModel(), value);
        if (anim == kNoAnim) Raise(PyExc_ValueError, "anim index is out of range");
        return anim;
    }
};

// A query with one version for the player of skeletal animations, and one for the clock of a vertex or track animation.
template <class Answer>
struct AnimQuery {
    // Receives kNoAnim from GetCurrent, which means the current animation, and a resolved index
    // from GetOfAnim.
    Answer (*getFromPlayer)(const SkeletalAnim &, AnimIndex);
    Answer (*getFromClock)(const Clock &);

    // Without a character and a clock, the answer is the default value: a length of 0, for
    // example, or False for is_playing. A clock has just one animation, so `anim` makes no
    // difference to it.
    Answer Get(const PyAnimCtrl &self, AnimIndex anim) const {
        if (const ModelSkeletal *character = self.GetCharacter())
            return getFromPlayer(character->GetAnimPlayer(), anim);
        return self.GetClock() ? getFromClock(*self.GetClock()) : Answer();
    }
};
constexpr AnimQuery<float> kTime = {TimeOf, [](const Clock &clock) { return float(clock.GetPosition()); }};
constexpr AnimQuery<float> kRate = {RateOf, [](const Clock &clock) { return clock.GetSpeed(); }};
// The end of the clock's range serves as the length.
constexpr AnimQuery<float> kLength = {LengthOf, [](const Clock &clock) { return float(clock.GetRangeEnd()); }};
constexpr AnimQuery<bool> kLoops = {Loops, [](const Clock &clock) { return clock.loop; }};
constexpr AnimQuery<bool> kPlays = {Plays, [](const Clock &clock) { return clock.IsPlaying(); }};
// Goes by the clock's event instead of comparing its position with the end of the range.
constexpr AnimQuery<bool> kIsAtEnd = {IsAtEnd,
                                      [](const Clock &clock) { return clock.GetEvent() == Clock::Event::RangeEnd; }};

// The query is a template argument, so each one yields a separate function that the tables below
// can name. This requires the queries to be constants with static storage.
template <const auto &query>
auto GetCurrent(PyAnimCtrl &self) {
    return query.Get(self, kNoAnim);
}
// The argument is resolved even if a clock answers, which does not use the index, so a wrong name
// raises for every type.
template <const auto &query>
auto GetOfAnim(PyAnimCtrl &self, PyObject *anim) {
    return query.Get(self, self.ResolveAnim(anim));
}
bool Play(PyAnimCtrl &self, PyObject *anim, TransitTime time, TransitKind kind, Opt<float> start, LoopFlags loop,
          Rate rate) {
    // Called just for its exceptions; PlayAnimation gets the original argument.
    self.ResolveAnim(anim);
    if (self.GetCharacter()) return PlayAnimation(self.GetModel(), anim, time, kind, start, loop, rate);
    // A clock has no second animation to blend from, so the transit arguments are not used from
    // here on.
    Clock *clock = self.GetClock();
    if (!clock) return false;
    // A negative start leaves the clock's position as it is.
    if (start >= 0) clock->SetPosition(float(start));
    // With kOwnLoop, the clock keeps its setting. Otherwise the bit kLoop decides: a value with
    // that bit alone sets `loop` to true, and 0 sets it to false.
    if (!(loop & PlayFlag::kOwnLoop)) clock->loop = loop & PlayFlag::kLoop;
    return clock->Play();
}
// Works on the model itself. The type of the control plays no part, and neither does it in the
// next two functions.
bool PlayGroup(PyAnimCtrl &self, PyObject *group, TransitTime time, TransitKind kind, Rate rate, Opt<int> addType) {
    return PlayAnimGroup(self.GetModel(), group, time, kind, rate, addType, true);
}
// Scripts can give neither a transit nor a rate for a segment, so it gets the default transit and
// the rate 1.
bool PlaySegment(PyAnimCtrl &self, const char *name) {
    return CallSkeletal<&ModelSkeletal::PlayAnimSegment>(self.GetModel(), name, AnimTransit{}, 1.f);
}
bool PlaySeq(PyAnimCtrl &self, const char *name) {
    return CallSkeletal<&ModelSkeletal::PlayAnimSeq>(self.GetModel(), name);
}
// The setters below follow the same pattern: they ask for both the clock and the character, and
// skip the one that is null. If both are, the call has no effect, but a destroyed model still
// raises in GetClock.
void Stop(PyAnimCtrl &self) {
    if (Clock *clock = self.GetClock()) clock->Stop();
    if (ModelSkeletal *character = self.GetCharacter()) character->StopAnimation();
}
// Shared by the property, which passes kNoAnim for the current animation, and the method, which
// passes a resolved index. The index matters to the character alone.
void SetTimeTo(PyAnimCtrl &self, float time, AnimIndex anim) {
    if (Clock *clock = self.GetClock()) clock->SetPosition(time);
    if (ModelSkeletal *character = self.GetCharacter()) character->SetAnimTime(time, anim);
}
void SetTime(PyAnimCtrl &self, float time) { SetTimeTo(self, time, kNoAnim); }
// ResolveAnim runs before the call, so a wrong animation raises before any time is changed.
void SetTimeOf(PyAnimCtrl &self, float time, PyObject *anim) { SetTimeTo(self, time, self.ResolveAnim(anim)); }
void SetRate(PyAnimCtrl &self, float rate) {
    if (Clock *clock = self.GetClock()) clock->SetSpeed(rate);
    if (ModelSkeletal *character = self.GetCharacter()) character->SetAnimRate(rate);
}
void SetRateOf(PyAnimCtrl &self, float rate, PyObject *value) {
    // Resolved first, so that a wrong animation raises while the speed is still unchanged, even if
    // there is a clock that does not need the index.
    const AnimIndex anim = self.ResolveAnim(value);
    if (Clock *clock = self.GetClock()) clock->SetSpeed(rate);
    if (ModelSkeletal *character = self.GetCharacter()) character->SetAnimRate(rate, anim);
}
// Compares by identity: the object False ends the looping, and any other object turns it on.
void SetLoop(PyAnimCtrl &self, PyObject *loop) {
    if (Clock *clock = self.GetClock()) clock->loop = loop != Py_False;
    if (ModelSkeletal *character = self.GetCharacter()) character->SetAnimLoop(loop != Py_False);
}
// Unlike ResolveAnim, returns kNoAnim for an unknown name instead of raising, so scripts can use
// it to test whether an animation exists.
int Find(PyAnimCtrl &self, PyObject *name) { return FindAnimArg(self.GetModel(), name); }
// For a clock, the comparison gives the number: 1 if there is one, otherwise 0.
int Count(PyAnimCtrl &self) {
    return self.GetCharacter() ? GetPlayer(self.GetModel()).GetRig().GetAnimCount() : self.GetClock() != nullptr;
}
// The single animation of a clock has the index 0. This holds whether or not it is playing.
int CurAnim(PyAnimCtrl &self) {
    return self.GetCharacter() ? GetPlayer(self.GetModel()).GetCurrentAnim() : self.GetClock() ? 0 : kNoAnim;
}
// Leaves the control without a model, so that its methods raise in GetModel. GetAnimCtrl fills in
// the model and the type itself.
void Reset(PyAnimCtrl &self) { self = {}; }
// Does not touch the model, so a control can still be printed after its model is gone.
std::string Print(PyAnimCtrl &) { return "anim_ctrl"; }

// Creates a control on the first request for its type and keeps it in the model's wrapper, so
// later calls return the same object. The array is also created on first use, which spares models
// that no script animates in this way.
Ref GetAnimCtrl(IModel &self, int type) {
    if (type < 1 || type > 4) Raise(PyExc_AttributeError, "AnimType error");
    auto &controls = Instance<PyModel>::Of(self.GetScriptObject()).animControls;
    if (!controls) controls = std::make_unique<std::array<Ref, 4>>();
    // Types begin at 1 and slots at 0, so type 3 is in slot 2. The check above keeps the slot
    // within 0 to 3.
    Ref &control = (*controls)[size_t(type - 1)];
    if (control) return control;
    // The wrapper owns the control, so a strong reference back would form a cycle and keep both
    // alive. It is made before the slot is filled: if it fails, the slot stays empty and the next
    // call tries again.
    Ref model = Ref::Take(PyWeakref_NewRef(self.GetScriptObject(), nullptr));
    if (!model) RaisePending();
    control = Instance<PyAnimCtrl>::New();
    Instance<PyAnimCtrl>::Of(control.Get()) = {std::move(model), type};
    return control;
}

constexpr Methods<PyAnimCtrl> kMethods = {
    Method<Play>(
        "play_animation",
        "play_animation(anim, transit_time = -1, transit_type = 16, init_time = 0, loop = 2, speed_rate = 1) -> bool\n"
        "Plays an animation, given by its name or index. transit_time is how long it blends from the current one, in "
        "milliseconds, and transit_type how, for example TRANSIT_TYPE_CROSS. What you leave out comes from the .ags "
        "file. The animation begins at init_time, in milliseconds. loop is a LOOP_FLAG_ constant. Returns False if "
        "there is no animation with this index. Raises TypeError if there is none with this name."),
    Method<PlayGroup>(
        "play_anim_group",
        "play_anim_group(group, transit_time = -1, transit_type = 16, speed_rate = 1, add_anim_type = 0) -> bool\n"
        "Plays several animations at once: a group of the .ags file by its name, or a list of tuples (animation, "
        "priority, weight, start time, member). The member is the index of the tuple whose animation this one keeps in "
        "step with, or -1. A start time of -1 continues the animation. The other arguments are those of "
        "play_animation."),
    Method<PlaySegment>("play_anim_segment",
                        "play_anim_segment(name) -> bool\n"
                        "Plays a segment that the .ags file defines. Returns False if there is none."),
    Method<PlaySeq>("play_anim_seq", "play_anim_seq(name) -> bool\n"
                                     "Plays a sequence that the .ags file defines. Returns False if there is none."),
    Method<Stop>("stop_animation", "stop_animation()\n"
                                   "Stops the animation."),
    Method<GetOfAnim<kTime>>("get_anim_time", "get_anim_time(anim) -> milliseconds\n"
                                              "Returns how far an animation has played."),
    Method<SetTimeOf>("set_anim_time", "set_anim_time(milliseconds, anim)\n"
                                       "Continues an animation from this time."),
    Method<GetOfAnim<kLoops>>("get_anim_loop", "get_anim_loop(anim) -> bool\n"
                                               "Returns whether an animation loops."),
    Method<GetOfAnim<kRate>>("get_anim_rate", "get_anim_rate(anim) -> float\n"
                                              "Returns the speed of an animation, where 1 is normal."),
    Method<SetRateOf>("set_anim_rate", "set_anim_rate(rate, anim)\n"
                                       "Sets the speed of an animation, where 1 is normal."),
    Method<GetOfAnim<kLength>>("get_anim_length", "get_anim_length(anim) -> milliseconds\n"
                                                  "Returns the length of an animation."),
    Method<GetOfAnim<kPlays>>("get_playing", "get_playing(anim) -> bool\n"
                                             "Returns whether an animation is playing."),
    Method<GetOfAnim<kIsAtEnd>>("get_anim_at_end", "get_anim_at_end(anim) -> bool\n"
                                                   "Returns whether an animation has reached its end."),
    Method<Find>("get_anim_index_by_name",
                 "get_anim_index_by_name(name) -> int\n"
                 "Returns the index of an animation, or 65535 if there is none with this name."),
};
// These use the same queries as the methods above, but for the current animation instead of a
// given one.
constexpr Attributes<PyAnimCtrl> kAttributes = {
    ReadOnly<Count>("anim_count", "int, read-only: The number of animations."),
    Property<GetCurrent<kTime>, SetTime>("anim_time", nullptr,
                                         "float: How far the current animation has played, in milliseconds."),
    Property<GetCurrent<kRate>, SetRate>("anim_rate", nullptr, "float: The speed, where 1 is normal."),
    ReadOnly<GetCurrent<kLength>>("anim_length",
                                  "float, read-only: The length of the current animation, in milliseconds."),
    ReadOnly<GetCurrent<kPlays>>("is_playing", "bool, read-only: Whether an animation is playing."),
    ReadOnly<GetCurrent<kIsAtEnd>>("is_anim_at_end",
                                   "bool, read-only: Whether the current animation has reached its end."),
    ReadOnly<CurAnim>("cur_anim", "int, read-only: The index of the current animation."),
    Property<GetCurrent<kLoops>, SetLoop>("anim_loop", nullptr, "bool: Whether the current animation loops."),
};

constexpr Methods<PyModel> kModelMethods = {
    Method<GetAnimCtrl>("get_anim_ctrl",
                        "get_anim_ctrl(type) -> anim_ctrl\n"
                        "Returns the control for one type of animation, for example ANIM_TYPE_SKELETAL."),
};

} // namespace

// The method is added to the model only if the type that it returns has been registered, because
// && stops at the first failure.
bool AddAnimCtrlType(PyObject *module) {
    return AddType<PyAnimCtrl>(module, {.name = "world.anim_ctrl",
                                        .doc = "Controls one type of a model's animations. model.get_anim_ctrl returns "
                                               "one. Animations are given by name or by index.",
                                        .methods = kMethods,
                                        .attributes = kAttributes,
                                        .init = Init<Reset>,
                                        .text = Repr<Print>}) &&
           AddMethods<PyModel>(kModelMethods);
}

} // namespace kivo::world
