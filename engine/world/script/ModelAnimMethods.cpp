// The methods of world.model that play and query its animations.

#include "engine/world/script/ModelAnimMethods.h"

#include "engine/script/Extend.h"
#include "engine/world/script/ScriptValues.h"
#include "engine/world/space/GraphOperation.h"

#include <ranges>

namespace kivo::world {

using namespace python;

// --- Shared with world.anim_ctrl

namespace {

// Converting the numbers may run script code, so the model has to be read from its wrapper again.
AnimPlayRequest ReadMember(const PyModel &wrapper, PyObject *item, bool isShort) {
    // The caller must hold a reference to `item` during this call: `anim` below is borrowed from
    // the tuple, and the conversions may run script code that would otherwise free it.
    if (!PyTuple_Check(item)) Raise(PyExc_TypeError, "a tuple is required!");
    const Py_ssize_t size = PyTuple_GET_SIZE(item);
    if (isShort && size != 5) Raise(PyExc_ValueError, "a tuple with 5 items is required!");
    if (size < 5 || size > 7) Raise(PyExc_ValueError, "a tuple with 5 or 6 or 7 items is required!");
    AnimPlayRequest member;
    PyObject *anim;
    // The loop flag to use if the tuple has none: short members loop, the others follow the
    // setting of the animation itself.
    int priority, loop = isShort ? PlayFlag::kLoop : PlayFlag::kOwnLoop;
    // Items behind the `|` may be missing, and PyArg_ParseTuple then leaves their variables alone.
    // So `loop` keeps the value from above, and `speedRate` the one that AnimPlayRequest starts
    // with.
    if (!PyArg_ParseTuple(item, "Oiffi|if", &anim, &priority, &member.weight, &member.startTime, &member.syncTo, &loop,
                          &member.speedRate))
        RaisePending();
    // Has to come after the parsing, since a conversion method of the script could have destroyed
    // the model. Nothing below runs script code, so the model stays there to the end.
    if (!wrapper.Get()) wrapper.RaiseDestroyed(Use::Method);
    member.anim = ResolveAnimArg(*wrapper.Get(), anim);
    member.priority = int16_t(priority);
    const SkelAnimation *data = GetPlayer(*wrapper.Get()).GetAnim(member.anim);
    // kOwnLoop is tested first and wins if both flags are set. With LOOP_FLAG_DEFAULT (2) the
    // animation's own setting counts, and an unknown index does not loop. With 1 the member loops,
    // with 0 it does not.
    member.loop = loop & PlayFlag::kOwnLoop ? data && data->loop : loop & PlayFlag::kLoop;
    return member;
}

} // namespace

// Names and numbers fail differently. An unknown name ends here with a warning and false. A number
// goes on to the skeleton even if ExpectAnimArg has warned that there is no such animation.
bool PlayAnimation(IModel &self, PyObject *value, TransitTime time, TransitKind kind, Opt<float> start, LoopFlags loop,
                   Rate rate) {
    // Without this check, a value of another type would only cause the warning of ExpectAnimArg
    // instead of an exception.
    if (!PyInt_Check(value) && !ScriptText(value))
        Raise(PyExc_TypeError, "Invalid parameter, int or string for animation name!");
    const AnimIndex anim = ExpectAnimArg(self, value);
    const PlayOptions options = {{time, TransitType(int(kind))}, start, uint32_t(int(loop)), rate};
    return (anim != kNoAnim || PyInt_Check(value)) && CallSkeletal<&ModelSkeletal::PlayAnimation>(self, anim, options);
}

// ModelSkeletal looks up a name, while a list is turned into requests here. `addType` has an
// effect only with a name, `hasShortMembers` only with a list.
bool PlayAnimGroup(IModel &self, PyObject *group, TransitTime time, TransitKind kind, Rate rate, int addType,
                   bool hasShortMembers) {
    const AnimTransit transit = {time, TransitType(int(kind))};
    if (const ScriptText name{group}) {
        // A nonzero type is stored in the group itself and not passed with the call, so it has to
        // be set before PlayAnimGroup. Zero keeps what the group has.
        if (AnimGroup *known = GetPlayer(self).FindAnimGroup(name); known && addType != 0) known->addAnimType = addType;
        return CallSkeletal<&ModelSkeletal::PlayAnimGroup>(self, name.Get(), transit, float(rate));
    }
    if (!PyList_Check(group)) Raise(PyExc_TypeError, "a string or list is required!");
    // Script code that runs in ReadMember may destroy the model or drop the last other reference
    // to its wrapper. Keeping the wrapper alive lets ReadMember ask it after each conversion
    // whether the model still exists, and raise if not.
    const Ref wrapper = Ref::Share(self.GetScriptObject());
    std::vector<AnimPlayRequest> members;
    // The size is read anew in each round and the item is shared, because a conversion may run
    // script code that shortens the list or removes the very tuple being read.
    for (Py_ssize_t i = 0; i < PyList_GET_SIZE(group); ++i)
        members.push_back(ReadMember(Instance<PyModel>::Of(wrapper.Get()), Ref::Share(PyList_GET_ITEM(group, i)).Get(),
                                     hasShortMembers));
    return CallSkeletal<&ModelSkeletal::PlayAnimGroupList>(self, std::span(members), transit, float(rate));
}

float TimeOf(const SkeletalAnim &player, AnimIndex anim) {
    return player.FindState(anim) ? player.FindState(anim)->GetTime() : 0;
}
float RateOf(const SkeletalAnim &player, AnimIndex anim) { return player.GetAnimRate(anim); }
float LengthOf(const SkeletalAnim &player, AnimIndex anim) {
    if (const SkelAnimation *known = player.GetAnim(anim)) return known->length;
    // It is normal that there is no current animation (kNoAnim) or no animation set, so both give
    // 0 in silence. Only an index that misses in a filled rig is logged, such as 12 where there
    // are 10 animations.
    if (anim != kNoAnim && player.GetRig().GetSetCount() > 0)
        common::LogWarning("anim index [%d] is larger then anim count[%d]", anim, player.GetRig().GetAnimCount());
    return 0;
}
bool Loops(const SkeletalAnim &player, AnimIndex anim) {
    // The current animation is judged by its running clock, which holds how it is being played,
    // any other by the setting in its data. Without an animation the result is false.
    return player.GetAnim(anim) && (anim == kNoAnim ? player.GetCurrentState().clock.loop : player.GetAnim(anim)->loop);
}
bool Plays(const SkeletalAnim &player, AnimIndex anim) {
    return player.FindState(anim) && player.FindState(anim)->clock.IsPlaying();
}
bool IsAtEnd(const SkeletalAnim &player, AnimIndex anim) {
    return player.FindState(anim) && player.FindState(anim)->IsAtEnd();
}

namespace {

// --- Playing

bool PlayGroup(IModel &self, PyObject *group, TransitTime time, TransitKind kind, Rate rate, Opt<int> addType) {
    return PlayAnimGroup(self, group, time, kind, rate, addType, false);
}

void StopAnimation(IModel &self, Opt<PyObject *> anim) {
    // Null if the argument is left out. That and None both become kNoAnim, which stops all
    // animations. An unknown name raises TypeError here, while play_animation only warns.
    PyObject *given = anim;
    CallSkeletal<&ModelSkeletal::StopAnimation>(self,
                                                given && given != Py_None ? ResolveAnimArg(self, given) : kNoAnim);
}

void Update(IModel &self) {
    const GraphOperation operation;
    self.Update();
}

void SetAnimTime(IModel &self, float time) { CallSkeletal<&ModelSkeletal::SetAnimTime>(self, time, kNoAnim); }
void SetAnimRate(IModel &self, float rate) { CallSkeletal<&ModelSkeletal::SetAnimRate>(self, rate, kNoAnim); }

void CacheAnimation(IModel &self, const char *name, int mode) {
    const AnimIndex anim = GetPlayer(self).GetRig().FindAnim(name);
    if (anim == kNoAnim) WarnAuthor("%s has no animation %s", self.GetResName().c_str(), name);
    CallSkeletal<&ModelSkeletal::CacheAnimation>(self, anim, AnimCacheMode(mode));
}

void ClearAnimation(IModel &self) {
    for (const SkelAnimsDataPtr &file : GetPlayer(self).GetRig().GetSets().files) file->ReleaseAnimKeys();
}

// --- Queries

template <auto query>
auto GetCurrentValue(IModel &self) {
    // Turns a query with an index into a getter for a property: `query` is a function such as
    // TimeOf, and kNoAnim selects the current animation.
    return query(GetPlayer(self), kNoAnim);
}

float GetAnimLength(IModel &self, Opt<PyObject *> anim) {
    // Only a missing argument means the current animation here. None goes to ResolveAnimArg and
    // raises TypeError, unlike in get_accum_matrix.
    PyObject *given = anim;
    return LengthOf(GetPlayer(self), given ? ResolveAnimArg(self, given) : kNoAnim);
}

std::optional<math3d::Matrix> GetAccumMatrix(IModel &self, Opt<PyObject *> value) {
    PyObject *given = value;
    const AnimIndex anim = given && given != Py_None ? ResolveAnimArg(self, given) : kNoAnim;
    const ModelSkeletal *character = ModelSkeletal::Of(&self);
    math3d::Matrix matrix;
    return character && character->GetAccumMatrix(anim, matrix) ? std::optional(matrix) : std::nullopt;
}

std::optional<std::string> GetCurAnimName(IModel &self) {
    const SkelAnimation *anim = GetPlayer(self).GetAnim(kNoAnim);
    return anim ? std::optional(anim->name) : std::nullopt;
}

// `name` gets the name out of an item and can be a member pointer or a function, since std::invoke
// takes both. If the tuple cannot be created, the result is an empty Ref.
template <class Items, class Name>
Ref NamesOf(const Items &items, Name name) {
    Ref names = Ref::Take(PyTuple_New(Py_ssize_t(std::ranges::size(items))));
    // PyTuple_SET_ITEM takes over the reference to the new string, so nothing is released here. A
    // name returned by value lives until the end of the statement, long enough for
    // PyString_FromString to copy it.
    for (Py_ssize_t i = 0; const auto &item : items)
        if (names) PyTuple_SET_ITEM(names.Get(), i++, PyString_FromString(std::invoke(name, item).c_str()));
    return names;
}

Ref GetAnimNames(IModel &self) {
    const SkeletalAnim &player = GetPlayer(self);
    // The result of GetAnim is used without a test, which relies on each index below GetAnimCount
    // having an animation.
    return NamesOf(std::views::iota(AnimIndex(0), player.GetRig().GetAnimCount()),
                   [&](AnimIndex anim) { return player.GetAnim(anim)->name; });
}

const AgsFile &GetExtras(IModel &self) {
    // An empty file for models without animation sets, so that the callers can loop over groups
    // and segments without a test.
    static const AgsFile none;
    const Rig &rig = GetPlayer(self).GetRig();
    return rig.GetSetCount() > 0 ? rig.GetSet(0).GetAgsFile() : none;
}
Ref GetGroupNames(IModel &self) { return NamesOf(GetExtras(self).groups, &AnimGroup::name); }
Ref GetSegmentNames(IModel &self) {
    return NamesOf(GetExtras(self).segments, [](const auto &entry) { return entry.first; });
}

// The span points into the data of the rig and owns nothing, so it must not outlive that data. It
// is empty if the animation cannot be located, but an unknown name raises TypeError.
std::span<const AnimEvent> GetEvents(IModel &self, PyObject *anim) {
    const SkeletalAnim &player = GetPlayer(self);
    const AnimLocation location =
        player.GetRig().LocateAnim(anim == Py_None ? player.GetCurrentAnim() : ResolveAnimArg(self, anim));
    if (!location) return {};
    return player.GetRig().GetSet(location.set).GetAnimEvents(location.anim).events;
}
int GetEventCount(IModel &self, PyObject *anim) { return int(GetEvents(self, anim).size()); }
std::optional<std::string> GetEventName(IModel &self, PyObject *anim, int index) {
    const std::span events = GetEvents(self, anim);
    // The cast turns a negative index into a huge one, so one comparison rejects both ends: with 3
    // events, -1 and 3 both give None.
    return size_t(index) < events.size() ? std::optional(events[size_t(index)].name) : std::nullopt;
}
// The two ways to pick an event fail differently: an index out of range gives 0, an unknown name
// -1. If several events share a name, the first one counts.
float GetEventTime(IModel &self, PyObject *anim, PyObject *event) {
    const std::span events = GetEvents(self, anim);
    if (PyInt_Check(event)) {
        const auto index = size_t(PyInt_AS_LONG(event));
        return index < events.size() ? events[index].time : 0;
    }
    const ScriptText name(event);
    if (!name) Raise(PyExc_TypeError, "invalid event type int or string!");
    const auto found = std::ranges::find(events, name.Get(), &AnimEvent::name);
    return found == events.end() ? -1 : found->time;
}
bool HasEvent(IModel &self, PyObject *anim, const char *name) {
    // FindAnimArg is asked first because GetEvents would raise TypeError for an unknown name,
    // where this method answers False. None needs its own test, since FindAnimArg returns kNoAnim
    // for it too.
    return (anim == Py_None || FindAnimArg(self, anim) != kNoAnim) &&
           std::ranges::count(GetEvents(self, anim), name, &AnimEvent::name);
}

// The defaults in the help texts repeat those of the Opt types and have to change together with
// them. CallSkeletal needs its argument types written out, as there is no call here to deduce them
// from.
constexpr Methods<PyModel> kMethods = {
    Method<PlayAnimation>(
        "play_animation",
        "play_animation(anim, transit_time = -1, transit_type = 16, init_time = 0, loop = 2, speed_rate = 1) -> bool\n"
        "Plays an animation, given by its name or index. transit_time is how long it blends from the current one, in "
        "milliseconds, and transit_type how, for example TRANSIT_TYPE_CROSS. What you leave out comes from the .ags "
        "file. The animation begins at init_time, in milliseconds. loop is a LOOP_FLAG_ constant. Returns False if "
        "there is no such animation."),
    Method<PlayGroup>(
        "play_anim_group",
        "play_anim_group(group, transit_time = -1, transit_type = 16, speed_rate = 1, add_anim_type = 0) -> bool\n"
        "Plays several animations at once: a group of the .ags file by its name, or a list of tuples (animation, "
        "priority, weight, start time, member). The member is the index of the tuple whose animation this one keeps in "
        "step with, or -1. A start time of -1 continues the animation. A LOOP_FLAG_ constant and a speed can follow in "
        "each tuple. The other arguments are those of play_animation."),
    Method<CallSkeletal<&ModelSkeletal::PlayAnimSeq, const char *>>(
        "play_anim_seq", "play_anim_seq(name) -> bool\n"
                         "Plays a sequence that the .ags file defines. Returns False if there is none."),
    Method<StopAnimation>("stop_animation", "stop_animation(anim = None)\n"
                                            "Stops one animation, or all of them. The model keeps its pose."),
    Method<GetAnimLength>("get_anim_length", "get_anim_length([anim]) -> milliseconds\n"
                                             "Returns the length of an animation, or of the current one."),
    Method<GetAccumMatrix>("get_accum_matrix",
                           "get_accum_matrix(anim = None) -> matrix\n"
                           "Returns how far the model moves in one round of an animation, or None."),
    Method<GetAnimNames>("get_anim_names", "get_anim_names() -> tuple\n"
                                           "Returns the names of all animations."),
    Method<GetGroupNames>("get_animgroup_names", "get_animgroup_names() -> tuple\n"
                                                 "Returns the names of the groups in the .ags file."),
    Method<GetSegmentNames>("get_animsegment_names", "get_animsegment_names() -> tuple\n"
                                                     "Returns the names of the segments in the .ags file."),
    Method<GetEventCount>("get_anim_event_count",
                          "get_anim_event_count(anim) -> int\n"
                          "Returns the number of events in an animation. None is the current one."),
    Method<GetEventName>("get_anim_event_name", "get_anim_event_name(anim, index) -> str\n"
                                                "Returns the name of an event, or None if there is no such index."),
    Method<GetEventTime>(
        "get_anim_event_time",
        "get_anim_event_time(anim, event) -> milliseconds\n"
        "Returns when an event comes, or -1 if there is none with this name. Takes its name or index."),
    Method<HasEvent>("has_anim_event", "has_anim_event(anim, name) -> bool\n"
                                       "Returns whether an animation has an event with this name."),
    Method<CacheAnimation>("cache_animation",
                           "cache_animation(name, mode)\n"
                           "Sets how long an animation stays in memory. The mode is a CACHE_ANIM_ constant."),
    Method<ClearAnimation>("clear_animation",
                           "clear_animation()\n"
                           "Frees the memory of the model's animations. They are loaded again when they play."),
    Method<Update>("update",
                   "update()\n"
                   "Advances the model's animations by one frame immediately, and moves its collision shapes."),
    Method<CallSkeletal<&ModelSkeletal::SetEnableNormalUpdate, bool>>(
        "set_enable_normal_update", "set_enable_normal_update(on)\n"
                                    "Sets whether normals follow the pose when the processor moves the vertices."),
    Method<CallSkeletal<&ModelSkeletal::GetNormalUpdate>>("get_normal_update",
                                                          "get_normal_update() -> bool\n"
                                                          "Returns the value of set_enable_normal_update."),
    Method<CallSkeletal<&ModelSkeletal::SetUpdateFreq, int>>(
        "set_update_freq",
        "set_update_freq(frames)\n"
        "Moves the bones only once in this number of frames, which is faster. Time passes in all of them."),
};
constexpr Attributes<PyModel> kAttributes = {
    ReadOnly<GetCurAnimName>("cur_anim_name", "str, read-only: The name of the current animation, or None."),
    Property<GetCurrentValue<TimeOf>, SetAnimTime>("anim_time", nullptr,
                                                   "float: How far the current animation has played, in milliseconds."),
    Property<GetCurrentValue<RateOf>, SetAnimRate>(
        "anim_rate", nullptr,
        "float: The speed of all animations, where 1 is normal. To stop them, use stop_animation."),
    ReadOnly<GetCurrentValue<Plays>>("is_playing", "bool, read-only: Whether an animation is playing."),
    ReadOnly<GetCurrentValue<IsAtEnd>>("is_anim_at_end",
                                       "bool, read-only: Whether the current animation has reached its end."),
};

// LOOP_FLAG_ and PLAY_FLAG_ are two names for the same three values. The numbers come back from
// scripts and are cast to TransitType or tested against PlayFlag, so they have to match those
// enums.
constexpr Constant kConstants[] = {
    {"LOOP_FLAG_NO_LOOP", 0},  {"LOOP_FLAG_LOOP", 1},     {"LOOP_FLAG_DEFAULT", 2},  {"PLAY_FLAG_NO_LOOP", 0},
    {"PLAY_FLAG_LOOP", 1},     {"PLAY_FLAG_DEF_LOOP", 2}, {"TRANSIT_TYPE_NONE", 0},  {"TRANSIT_TYPE_IMM", 1},
    {"TRANSIT_TYPE_DELAY", 2}, {"TRANSIT_TYPE_CROSS", 3}, {"TRANSIT_TYPE_MORPH", 4}, {"TRANSIT_TYPE_DEFAULT", 16},
};

} // namespace

// Stops at the first step that fails. Only the constants go into the module; methods and
// attributes are added to PyModel.
bool AddModelAnimMethods(PyObject *module) {
    return AddConstants(module, kConstants) && AddMethods<PyModel>(kMethods) && AddAttributes<PyModel>(kAttributes);
}

} // namespace kivo::world
