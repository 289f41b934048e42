// The methods of world.model that play its animations and ask about them, and world.anim_ctrl.

#include "engine/script/Extend.h"
#include "engine/world/script/ModelArguments.h"
#include "engine/world/script/ScriptValues.h"
#include "engine/world/space/GraphOperation.h"

#include <ranges>

namespace kivo::world {

using namespace python;

namespace {

using TransitTime = Opt<float, -1.f>;
using TransitKind = Opt<int, int(TransitType::Default)>;
using LoopFlags = Opt<int, int(PlayFlag::kOwnLoop)>;
using Rate = Opt<float, 1.f>;
using Clock = utils::PlayClock;

// Gives false or nothing for a model without a skeleton.
template <auto operation, class... Arguments>
auto Ask(IModel &self, Arguments... arguments) {
    ModelSkeletal *character = ModelSkeletal::Of(&self);
    using Result = decltype((character->*operation)(arguments...));
    return character ? (character->*operation)(arguments...) : Result();
}

template <class Items, class Name>
Ref NamesOf(const Items &items, Name name) {
    Ref names = Ref::Take(PyTuple_New(Py_ssize_t(std::ranges::size(items))));
    for (Py_ssize_t i = 0; const auto &item : items)
        if (names) PyTuple_SET_ITEM(names.Get(), i++, PyString_FromString(std::invoke(name, item).c_str()));
    return names;
}

// --- Playing

bool PlayAnimation(IModel &self, PyObject *value, TransitTime time, TransitKind kind, Opt<float> start, LoopFlags loop,
                   Rate rate) {
    if (!PyInt_Check(value) && !PyString_Check(value))
        Raise(PyExc_TypeError, "Invalid parameter, int or string for animation name!");
    const AnimIndex anim = ExpectAnimArg(self, value);
    const PlayOptions options = {{time, TransitType(int(kind))}, start, uint32_t(int(loop)), rate};
    return (anim != kNoAnim || PyInt_Check(value)) && Ask<&ModelSkeletal::PlayAnimation>(self, anim, options);
}

// Converting its numbers may run script code, so the model is reached anew through its wrapper.
AnimPlayRequest ReadMember(const PyModel &wrapper, PyObject *item, bool isShort) {
    if (!PyTuple_Check(item)) Raise(PyExc_TypeError, "a tuple is required!");
    const Py_ssize_t size = PyTuple_GET_SIZE(item);
    if (isShort && size != 5) Raise(PyExc_ValueError, "a tuple with 5 items is required!");
    if (size < 5 || size > 7) Raise(PyExc_ValueError, "a tuple with 5 or 6 or 7 items is required!");
    AnimPlayRequest member;
    PyObject *anim;
    int priority, loop = isShort ? PlayFlag::kLoop : PlayFlag::kOwnLoop;
    if (!PyArg_ParseTuple(item, "Oiffi|if", &anim, &priority, &member.weight, &member.startTime, &member.syncTo, &loop,
                          &member.speedRate))
        RaisePending();
    if (!wrapper.Get()) wrapper.RaiseDead(Use::Method);
    member.anim = ResolveAnimArg(*wrapper.Get(), anim);
    member.priority = int16_t(priority);
    const SkelAnimation *data = GetPlayer(*wrapper.Get()).GetAnim(member.anim);
    member.loop = loop & PlayFlag::kOwnLoop ? data && data->loop : loop & PlayFlag::kLoop;
    return member;
}

template <bool hasShortMembers>
bool PlayAnimGroup(IModel &self, PyObject *group, TransitTime time, TransitKind kind, Rate rate, Opt<int> addType) {
    const AnimTransit transit = {time, TransitType(int(kind))};
    if (PyString_Check(group)) {
        const char *name = PyString_AS_STRING(group);
        if (AnimGroup *known = GetPlayer(self).FindAnimGroup(name); known && addType != 0) known->addAnimType = addType;
        return Ask<&ModelSkeletal::PlayAnimGroup>(self, name, transit, float(rate));
    }
    if (!PyList_Check(group)) Raise(PyExc_TypeError, "a string or list is required!");
    const Ref wrapper = Ref::Share(self.GetScriptObject());
    std::vector<AnimPlayRequest> members;
    for (Py_ssize_t i = 0; i < PyList_GET_SIZE(group); ++i)
        members.push_back(ReadMember(Instance<PyModel>::Of(wrapper.Get()), Ref::Share(PyList_GET_ITEM(group, i)).Get(),
                                     hasShortMembers));
    return Ask<&ModelSkeletal::PlayAnimGroupList>(self, std::span(members), transit, float(rate));
}

void StopAnimation(IModel &self, Opt<PyObject *> anim) {
    PyObject *given = anim;
    Ask<&ModelSkeletal::StopAnimation>(self, given && given != Py_None ? ResolveAnimArg(self, given) : kNoAnim);
}

void Update(IModel &self) {
    const GraphOperation operation;
    self.Update();
}

void SetAnimRate(IModel &self, float rate) { Ask<&ModelSkeletal::SetAnimRate>(self, rate, kNoAnim); }

void CacheAnimation(IModel &self, const char *name, int mode) {
    const AnimIndex anim = GetPlayer(self).GetRig().FindAnim(name);
    if (anim == kNoAnim) WarnAuthor("%s has no animation %s", self.GetResName().c_str(), name);
    Ask<&ModelSkeletal::CacheAnimation>(self, anim, AnimCacheMode(mode));
}

void ClearAnimation(IModel &self) {
    for (const SkelAnimsDataPtr &file : GetPlayer(self).GetRig().GetSets().files) file->ReleaseAnimKeys();
}

// --- Asking. kNoAnim is the current one

float TimeOf(const SkeletalAnim &player, AnimIndex anim) {
    return player.FindState(anim) ? player.FindState(anim)->GetTime() : 0;
}
float RateOf(const SkeletalAnim &player, AnimIndex anim) { return player.GetAnimRate(anim); }
float LengthOf(const SkeletalAnim &player, AnimIndex anim) {
    if (const SkelAnimation *known = player.GetAnim(anim)) return known->length;
    if (anim != kNoAnim && player.GetRig().GetSetCount() > 0)
        common::LogWarning("anim index [%d] is larger then anim count[%d]", anim, player.GetRig().GetAnimCount());
    return 0;
}
bool Loops(const SkeletalAnim &player, AnimIndex anim) {
    return player.GetAnim(anim) && (anim == kNoAnim ? player.GetCurrentState().clock.loop : player.GetAnim(anim)->loop);
}
bool Plays(const SkeletalAnim &player, AnimIndex anim) {
    return player.FindState(anim) && player.FindState(anim)->clock.IsPlaying();
}
bool IsAtEnd(const SkeletalAnim &player, AnimIndex anim) {
    return player.FindState(anim) && player.FindState(anim)->IsAtEnd();
}
template <auto question>
auto OfCurrent(IModel &self) {
    return question(GetPlayer(self), kNoAnim);
}

float GetAnimLength(IModel &self, Opt<PyObject *> anim) {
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

Ref GetAnimNames(IModel &self) {
    const SkeletalAnim &player = GetPlayer(self);
    return NamesOf(std::views::iota(AnimIndex(0), player.GetRig().GetAnimCount()),
                   [&](AnimIndex anim) { return player.GetAnim(anim)->name; });
}

const AgsFile &GetExtras(IModel &self) {
    static const AgsFile none;
    const Rig &rig = GetPlayer(self).GetRig();
    return rig.GetSetCount() > 0 ? rig.GetSet(0).GetAgsFile() : none;
}
Ref GetGroupNames(IModel &self) { return NamesOf(GetExtras(self).groups, &AnimGroup::name); }
Ref GetSegmentNames(IModel &self) {
    return NamesOf(GetExtras(self).segments, [](const auto &entry) { return entry.first; });
}

std::span<const AnimEvent> GetEvents(IModel &self, PyObject *anim) {
    const SkeletalAnim &player = GetPlayer(self);
    const AnimPlace place =
        player.GetRig().LocateAnim(anim == Py_None ? player.GetCurrentAnim() : ResolveAnimArg(self, anim));
    if (!place) return {};
    return player.GetRig().GetSet(place.set).GetAnimEvents(place.anim).events;
}
int GetEventCount(IModel &self, PyObject *anim) { return int(GetEvents(self, anim).size()); }
std::optional<std::string> GetEventName(IModel &self, PyObject *anim, int index) {
    const std::span events = GetEvents(self, anim);
    return size_t(index) < events.size() ? std::optional(events[size_t(index)].name) : std::nullopt;
}
float GetEventTime(IModel &self, PyObject *anim, PyObject *event) {
    const std::span events = GetEvents(self, anim);
    if (PyInt_Check(event)) {
        const auto index = size_t(PyInt_AS_LONG(event));
        return index < events.size() ? events[index].time : 0;
    }
    if (!PyString_Check(event)) Raise(PyExc_TypeError, "invalid event type int or string!");
    const auto found = std::ranges::find(events, PyString_AS_STRING(event), &AnimEvent::name);
    return found == events.end() ? -1 : found->time;
}
bool HasEvent(IModel &self, PyObject *anim, const char *name) {
    return (anim == Py_None || FindAnimArg(self, anim) != kNoAnim) &&
           std::ranges::count(GetEvents(self, anim), name, &AnimEvent::name);
}

// --- world.anim_ctrl

// One type of animation of one model, which it does not keep alive.
struct PyAnimCtrl {
    Ref model; // a weak reference
    int type = 0;

    IModel &GetModel() const {
        PyObject *wrapper = model ? PyWeakref_GET_OBJECT(model.Get()) : Py_None;
        IModel *native = wrapper == Py_None ? nullptr : Instance<PyModel>::Of(wrapper).Get();
        if (!native) Raise(PyExc_RuntimeError, "model has been destroy! ");
        return *native;
    }
    // Null for the other types.
    ModelSkeletal *GetCharacter() const {
        IModel &native = GetModel();
        return AnimType(type) == AnimType::Skeletal ? ModelSkeletal::Of(&native) : nullptr;
    }
    // Of the two types that have one animation at most.
    utils::PlayClock *GetClock() const { return Model::Of(&GetModel())->GetAnimClock(AnimType(type)); }
    AnimIndex ResolveAnim(PyObject *value) const {
        if (PyString_Check(value) && FindAnimArg(GetModel(), value) == kNoAnim)
            Raise(PyExc_TypeError, "anim name does not exists! model:[%s]", GetModel().GetName().c_str());
        const AnimIndex anim = ResolveAnimArg(GetModel(), value);
        if (anim == kNoAnim) Raise(PyExc_ValueError, "anim index is out of range");
        return anim;
    }
};

// A question, as it is put to a player and to the clock of a vertex or track animation.
template <class Answer>
struct Question {
    Answer (*ofPlayer)(const SkeletalAnim &, AnimIndex);
    Answer (*ofClock)(const Clock &);

    Answer Ask(const PyAnimCtrl &self, AnimIndex anim) const {
        if (const ModelSkeletal *character = self.GetCharacter()) return ofPlayer(character->GetAnimPlayer(), anim);
        return self.GetClock() ? ofClock(*self.GetClock()) : Answer();
    }
};
constexpr Question<float> kTime = {TimeOf, [](const Clock &clock) { return float(clock.GetPosition()); }};
constexpr Question<float> kRate = {RateOf, [](const Clock &clock) { return clock.GetSpeed(); }};
constexpr Question<float> kLength = {LengthOf, [](const Clock &clock) { return float(clock.GetRangeEnd()); }};
constexpr Question<bool> kLoops = {Loops, [](const Clock &clock) { return clock.loop; }};
constexpr Question<bool> kPlays = {Plays, [](const Clock &clock) { return clock.IsPlaying(); }};
constexpr Question<bool> kIsAtEnd = {IsAtEnd,
                                     [](const Clock &clock) { return clock.GetEvent() == Clock::Event::RangeEnd; }};

template <const auto &question>
auto CtrlCurrent(PyAnimCtrl &self) {
    return question.Ask(self, kNoAnim);
}
template <const auto &question>
auto CtrlAsk(PyAnimCtrl &self, PyObject *anim) {
    return question.Ask(self, self.ResolveAnim(anim));
}
bool CtrlPlay(PyAnimCtrl &self, PyObject *anim, TransitTime time, TransitKind kind, Opt<float> start, LoopFlags loop,
              Rate rate) {
    self.ResolveAnim(anim);
    if (self.GetCharacter()) return PlayAnimation(self.GetModel(), anim, time, kind, start, loop, rate);
    Clock *clock = self.GetClock();
    if (!clock) return false;
    if (start >= 0) clock->SetPosition(float(start));
    if (!(loop & PlayFlag::kOwnLoop)) clock->loop = loop & PlayFlag::kLoop;
    return clock->Play();
}
bool CtrlPlayGroup(PyAnimCtrl &self, PyObject *group, TransitTime time, TransitKind kind, Rate rate, Opt<int> addType) {
    return PlayAnimGroup<true>(self.GetModel(), group, time, kind, rate, addType);
}
bool CtrlPlaySegment(PyAnimCtrl &self, const char *name) {
    return Ask<&ModelSkeletal::PlayAnimSegment>(self.GetModel(), name, AnimTransit{}, 1.f);
}
bool CtrlPlaySeq(PyAnimCtrl &self, const char *name) { return Ask<&ModelSkeletal::PlayAnimSeq>(self.GetModel(), name); }
void CtrlStop(PyAnimCtrl &self) {
    if (Clock *clock = self.GetClock()) clock->Stop();
    if (ModelSkeletal *character = self.GetCharacter()) character->StopAnimation();
}
void CtrlSetTime(PyAnimCtrl &self, float time) {
    if (Clock *clock = self.GetClock()) clock->SetPosition(time);
    if (ModelSkeletal *character = self.GetCharacter()) character->SetAnimTime(time);
}
void CtrlSetTimeOf(PyAnimCtrl &self, float time, PyObject *anim) { self.ResolveAnim(anim), CtrlSetTime(self, time); }
void CtrlSetRate(PyAnimCtrl &self, float rate) {
    if (Clock *clock = self.GetClock()) clock->SetSpeed(rate);
    if (ModelSkeletal *character = self.GetCharacter()) character->SetAnimRate(rate);
}
void CtrlSetRateOf(PyAnimCtrl &self, float rate, PyObject *value) {
    const AnimIndex anim = self.ResolveAnim(value);
    if (Clock *clock = self.GetClock()) clock->SetSpeed(rate);
    if (ModelSkeletal *character = self.GetCharacter()) character->SetAnimRate(rate, anim);
}
void CtrlSetLoop(PyAnimCtrl &self, PyObject *loop) {
    if (Clock *clock = self.GetClock()) clock->loop = loop != Py_False;
    if (ModelSkeletal *character = self.GetCharacter()) character->SetAnimLoop(loop != Py_False);
}
int CtrlFind(PyAnimCtrl &self, PyObject *name) { return FindAnimArg(self.GetModel(), name); }
int CtrlCount(PyAnimCtrl &self) {
    return self.GetCharacter() ? GetPlayer(self.GetModel()).GetRig().GetAnimCount() : self.GetClock() != nullptr;
}
int CtrlCurAnim(PyAnimCtrl &self) {
    return self.GetCharacter() ? GetPlayer(self.GetModel()).GetCurrentAnim() : self.GetClock() ? 0 : kNoAnim;
}
void CtrlInit(PyAnimCtrl &self) { self = {}; }
std::string CtrlText(PyAnimCtrl &) { return "anim_ctrl"; }

Ref GetAnimCtrl(IModel &self, int type) {
    if (type < 1 || type > 4) Raise(PyExc_AttributeError, "AnimType error");
    auto &controls = Instance<PyModel>::Of(self.GetScriptObject()).animControls;
    if (!controls) controls = std::make_unique<std::array<Ref, 4>>();
    Ref &control = (*controls)[size_t(type - 1)];
    if (control) return control;
    Ref model = Ref::Take(PyWeakref_NewRef(self.GetScriptObject(), nullptr));
    if (!model) RaisePending();
    control = Instance<PyAnimCtrl>::New();
    Instance<PyAnimCtrl>::Of(control.Get()) = {std::move(model), type};
    return control;
}

constexpr const char *kPlayDoc =
    "play_animation(anim, transit_time = -1, transit_type = 16, init_time = 0, loop = 2, speed_rate = 1) -> bool";
constexpr const char *kGroupDoc =
    "play_anim_group(group, transit_time = -1, transit_type = 16, speed_rate = 1, add_anim_type = 0) -> bool";

constexpr Methods<PyAnimCtrl> kCtrlMethods = {
    Method<CtrlPlay>("play_animation", kPlayDoc),
    Method<CtrlPlayGroup>("play_anim_group", kGroupDoc),
    Method<CtrlPlaySegment>("play_anim_segment", "play_anim_segment(name) -> bool"),
    Method<CtrlPlaySeq>("play_anim_seq", "play_anim_seq(name) -> bool"),
    Method<CtrlStop>("stop_animation", "stop_animation()"),
    Method<CtrlAsk<kTime>>("get_anim_time", "get_anim_time(anim) -> milliseconds"),
    Method<CtrlSetTimeOf>("set_anim_time", "set_anim_time(milliseconds, anim)"),
    Method<CtrlAsk<kLoops>>("get_anim_loop", "get_anim_loop(anim) -> bool"),
    Method<CtrlAsk<kRate>>("get_anim_rate", "get_anim_rate(anim) -> float"),
    Method<CtrlSetRateOf>("set_anim_rate", "set_anim_rate(rate, anim)"),
    Method<CtrlAsk<kLength>>("get_anim_length", "get_anim_length(anim) -> milliseconds"),
    Method<CtrlAsk<kPlays>>("get_playing", "get_playing(anim) -> bool"),
    Method<CtrlAsk<kIsAtEnd>>("get_anim_at_end", "get_anim_at_end(anim) -> bool"),
    Method<CtrlFind>("get_anim_index_by_name", "get_anim_index_by_name(name) -> int; 65535 when there is none"),
};
constexpr Attributes<PyAnimCtrl> kCtrlAttributes = {
    ReadOnly<CtrlCount>("anim_count"),
    Property<CtrlCurrent<kTime>, CtrlSetTime>("anim_time"),
    Property<CtrlCurrent<kRate>, CtrlSetRate>("anim_rate"),
    ReadOnly<CtrlCurrent<kLength>>("anim_length"),
    ReadOnly<CtrlCurrent<kPlays>>("is_playing"),
    ReadOnly<CtrlCurrent<kIsAtEnd>>("is_anim_at_end"),
    ReadOnly<CtrlCurAnim>("cur_anim"),
    Property<CtrlCurrent<kLoops>, CtrlSetLoop>("anim_loop"),
};

constexpr Methods<PyModel> kMethods = {
    Method<PlayAnimation>("play_animation", kPlayDoc),
    Method<PlayAnimGroup<false>>("play_anim_group", kGroupDoc),
    Method<Ask<&ModelSkeletal::PlayAnimSeq, const char *>>("play_anim_seq", "play_anim_seq(name) -> bool"),
    Method<StopAnimation>("stop_animation", "stop_animation(anim = None)"),
    Method<GetAnimLength>("get_anim_length", "get_anim_length([anim]) -> milliseconds"),
    Method<GetAccumMatrix>("get_accum_matrix", "get_accum_matrix(anim = None) -> matrix; the way of one cycle"),
    Method<GetAnimNames>("get_anim_names", "get_anim_names() -> tuple"),
    Method<GetGroupNames>("get_animgroup_names", "get_animgroup_names() -> tuple"),
    Method<GetSegmentNames>("get_animsegment_names", "get_animsegment_names() -> tuple"),
    Method<GetEventCount>("get_anim_event_count", "get_anim_event_count(anim) -> int"),
    Method<GetEventName>("get_anim_event_name", "get_anim_event_name(anim, index) -> str"),
    Method<GetEventTime>("get_anim_event_time", "get_anim_event_time(anim, event) -> milliseconds"),
    Method<HasEvent>("has_anim_event", "has_anim_event(anim, name) -> bool"),
    Method<GetAnimCtrl>("get_anim_ctrl", "get_anim_ctrl(type) -> anim_ctrl"),
    Method<CacheAnimation>("cache_animation", "cache_animation(name, CACHE_ANIM_...)"),
    Method<ClearAnimation>("clear_animation", "clear_animation(); drops the keys that can be read again"),
    Method<Update>("update", "update(); one frame of all that moves it, now"),
    Method<Ask<&ModelSkeletal::SetEnableNormalUpdate, bool>>("set_enable_normal_update",
                                                             "set_enable_normal_update(on)"),
    Method<Ask<&ModelSkeletal::GetNormalUpdate>>("get_normal_update", "get_normal_update() -> bool"),
    Method<Ask<&ModelSkeletal::SetUpdateFreq, int>>("set_update_freq", "set_update_freq(frames)"),
};
constexpr Attributes<PyModel> kAttributes = {
    ReadOnly<GetCurAnimName>("cur_anim_name"),
    Property<OfCurrent<TimeOf>, Ask<&ModelSkeletal::SetAnimTime, float>>("anim_time"),
    Property<OfCurrent<RateOf>, SetAnimRate>("anim_rate"),
    ReadOnly<OfCurrent<Plays>>("is_playing"),
    ReadOnly<OfCurrent<IsAtEnd>>("is_anim_at_end"),
};

constexpr Constant kConstants[] = {
    {"LOOP_FLAG_NO_LOOP", 0},  {"LOOP_FLAG_LOOP", 1},     {"LOOP_FLAG_DEFAULT", 2},  {"PLAY_FLAG_NO_LOOP", 0},
    {"PLAY_FLAG_LOOP", 1},     {"PLAY_FLAG_DEF_LOOP", 2}, {"TRANSIT_TYPE_NONE", 0},  {"TRANSIT_TYPE_IMM", 1},
    {"TRANSIT_TYPE_DELAY", 2}, {"TRANSIT_TYPE_CROSS", 3}, {"TRANSIT_TYPE_MORPH", 4}, {"TRANSIT_TYPE_DEFAULT", 16},
};

} // namespace

bool AddModelAnimMethods(PyObject *module) {
    return AddType<PyAnimCtrl>(module, {.name = "world.anim_ctrl",
                                        .doc = "One type of a model's animations; see model.get_anim_ctrl",
                                        .methods = kCtrlMethods,
                                        .attributes = kCtrlAttributes,
                                        .init = Init<CtrlInit>,
                                        .text = Repr<CtrlText>}) &&
           AddConstants(module, kConstants) && AddMethods<PyModel>(kMethods) && AddAttributes<PyModel>(kAttributes);
}

} // namespace kivo::world
