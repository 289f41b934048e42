// The methods of world.model that register callbacks for its animations.

#include "engine/common/Hash.h"
#include "engine/game/FindEvent.h"
#include "engine/script/Extend.h"
#include "engine/script/PyCallback.h"
#include "engine/world/model/IAnimListener.h"
#include "engine/world/script/ModelArguments.h"
#include "engine/world/script/ScriptValues.h"

namespace kivo::world {

using namespace python;
using common::g_interfaces;

namespace {

constexpr int kTraceLevel = -10;

struct EventKind {
    const char *name;
    const char *trace;
    const char *what; // in the error for a model without animations
    bool tellsAnim, tellsKey;
};
constexpr EventKind kTransit = {"ModelBeginTransitEvent", "Model transit begin", "on transit", true, false};
constexpr EventKind kEnd = {"ModelSkeletalEndEvent", "Model skeletal end", "on-end", false, false};
constexpr EventKind kSeqEnd = {"ModelSeqEndEvent", "Model seq end", "on-end", false, false};
constexpr EventKind kActionKey = {"ModelActionKeyEvent", "Model action key", "action key", true, true};
constexpr EventKind kAnimKey = {"ModelAnimKeyEvent", nullptr, "anim key", true, true};

struct Condition {
    const EventKind &kind;
    std::string key;
    AnimIndex anim = kNoAnim; // any
    bool isGrouped = false, isMultiple = true;
};

// Calls a script for events of a model's animations. Registered with the game until the model is released, and keeps
// the model's wrapper alive. What a model update finds is reported once, in the next frame, whatever happens to the
// model until then.
class ModelEvent final : public common::EventBase, IAnimListener {
public:
    ModelEvent(ModelSkeletal &model, Condition wanted, PyObject *callable, PyObject *data)
        : condition(std::move(wanted)), model_(model), wrapper_(Ref::Share(model.GetScriptObject())),
          data_(Ref::Share(data == Py_None ? nullptr : data)), callback_(callable, nullptr),
          keyHash_(common::HashString(condition.key.c_str())) {
        model_.AddAnimListener(*this);
    }

    const char *GetTypeName() const override { return condition.kind.name; }
    bool IsOnce() const override { return !condition.isMultiple; }
    bool IsScriptCall() const override { return true; }
    bool Matches(const void *object) const override { return object == static_cast<IModel *>(&model_); }
    bool Find(const void *callable) const override { return callback_.IsSame(callable); }
    bool IsReady() override { return &condition.kind == &kEnd ? model_.GetAnimPlayer().IsEndPending() : !due_.empty(); }
    void Fire() override;
    void OnRemoved() override { model_.RemoveAnimListener(*this); }

    const Condition condition;

private:
    struct Call {
        std::string anim, key;
    };

    void OnAnimStep(const SkeletalAnim &player) override;
    void OnAnimSeqEnd() override {
        if (&condition.kind == &kSeqEnd) due_.resize(1);
    }
    void CollectKeys(const SkeletalAnim &player);
    bool IsTransitBegun(const SkeletalAnim &player);
    void Invoke(const Call &call);

    ModelSkeletal &model_;
    Ref wrapper_, data_;
    PyCallback callback_;
    uint32_t keyHash_;
    std::vector<Call> due_;

    // State of the current animation after the last step.
    uint32_t startCount_ = model_.GetAnimPlayer().GetStartCount();
    int32_t loop_ = model_.GetAnimPlayer().GetCurrentState().clock.GetLoopCount();
    bool isPastTransit_ = false;
};

void ModelEvent::OnAnimStep(const SkeletalAnim &player) {
    if (&condition.kind == &kTransit && IsTransitBegun(player)) due_.push_back({player.GetAnim(kNoAnim)->name});
    if (condition.kind.tellsKey) CollectKeys(player);
}

// Adds a call for each time that an animation has passed a matching event. If animations are blended, only the first
// one counts. Otherwise, a walk that becomes a run would report each footstep twice.
void ModelEvent::CollectKeys(const SkeletalAnim &player) {
    std::optional<uint32_t> step;
    for (const AnimEventRecord &event : player.GetEvents()) {
        if (condition.anim != kNoAnim && condition.anim != event.anim) continue;
        if (keyHash_ != (condition.isGrouped ? event.groupHash : event.nameHash)) continue;
        if (event.step != step.value_or(event.step)) continue;
        step = event.step;
        due_.push_back({player.GetAnim(event.anim)->name, event.name});
    }
}

// True once in each loop, even if the loop has ended within the same step.
bool ModelEvent::IsTransitBegun(const SkeletalAnim &player) {
    const SkelAnimation *anim = player.GetAnim(kNoAnim);
    const utils::PlayClock &clock = player.GetCurrentState().clock;
    const bool isSame = std::exchange(startCount_, player.GetStartCount()) == player.GetStartCount();
    const int32_t loopBefore = std::exchange(loop_, clock.GetLoopCount());
    const bool hasLooped = (isSame ? loopBefore : 0) < clock.GetLoopCount();
    const bool isPast = anim && float(clock.GetPosition()) >= anim->length - anim->transitTime;
    const bool wasPast = std::exchange(isPastTransit_, isPast) && isSame;
    return wasPast ? isPast && hasLooped : isPast || (hasLooped && anim && anim->transitTime > 0);
}

void ModelEvent::Fire() {
    if (&condition.kind == &kEnd) {
        model_.GetAnimPlayer().AcknowledgeEnd();
        return Invoke({});
    }
    for (const Call &call : std::exchange(due_, {}))
        if (!IsCancelled()) Invoke(call); // a call may remove this event, but it exists until all calls have returned
}

void ModelEvent::Invoke(const Call &call) {
    const EventKind &kind = condition.kind;
    if (kind.trace) common::LogPrint(kTraceLevel, "%s", kind.trace);
    std::vector<Ref> items = {wrapper_};
    if (kind.tellsAnim) items.push_back(Ref::Take(PyString_FromString(call.anim.c_str())));
    if (kind.tellsKey) items.push_back(Ref::Take(PyString_FromString(call.key.c_str())));
    if (data_) items.push_back(data_);
    const Ref arguments = Ref::Take(PyTuple_New(Py_ssize_t(items.size())));
    for (Py_ssize_t i = 0; Ref & item : items) PyTuple_SET_ITEM(arguments.Get(), i++, item.Release());
    // Use a copy, because the call may remove this event.
    PyCallback(callback_).Invoke(arguments.Get());
}

// Has to be checked before the arguments are read, so each method parses them itself.
void RequireAnimations(IModel &self, const EventKind &kind) {
    if (GetPlayer(self).GetRig().GetSetCount() == 0)
        Raise(PyExc_TypeError, "Only a skeletal model can register %s event!", kind.what);
}

void Register(IModel &self, const Condition &condition, PyObject *callback, PyObject *data) {
    if (!PyCallable_Check(callback)) Raise(PyExc_TypeError, "Invalid callback");
    const auto isSame = [&](const ModelEvent &event) {
        const Condition &other = event.condition;
        return &other.kind == &condition.kind && other.key == condition.key && other.anim == condition.anim &&
               event.Find(callback);
    };
    if (game::FindEvent<ModelEvent>(*g_interfaces.game, &self, isSame))
        Raise(PyExc_TypeError, "Do not register same callback for %s!",
              &condition.kind == &kTransit ? "transit event" : "same condition");
    g_interfaces.game->RegisterEvent(new ModelEvent(*ModelSkeletal::Of(&self), condition, callback, data));
}

AnimIndex ReadAnim(IModel &self, PyObject *value) {
    if (!PyInt_Check(value) && !ScriptText(value)) Raise(PyExc_TypeError, "Invalid anim type!");
    return FindAnimArg(self, value);
}

void OnTransit(Self<PyModel> self, Arguments arguments) {
    RequireAnimations(*self, kTransit);
    PyObject *callback, *data = nullptr;
    arguments.Parse("O|O", &callback, &data);
    Register(*self, {kTransit, "OnTransitBegin"}, callback, data);
}

template <const EventKind &kind>
void OnEnd(Self<PyModel> self, Arguments arguments) {
    RequireAnimations(*self, kind);
    PyObject *callback, *data = nullptr;
    unsigned char isMultiple = true;
    arguments.Parse("O|bO", &callback, &isMultiple, &data);
    Register(*self, {kind, "end", kNoAnim, false, isMultiple != 0}, callback, data);
}

void OnActionKey(Self<PyModel> self, Arguments arguments) {
    RequireAnimations(*self, kActionKey);
    const char *key;
    PyObject *callback, *data = nullptr;
    int isGrouped = 0;
    arguments.Parse("sO|Oi", &key, &callback, &data, &isGrouped);
    const auto hasKey = [&](AnimIndex anim) { return HasKey(*self, anim, key, isGrouped != 0); };
    if (std::ranges::none_of(std::views::iota(AnimIndex(0), GetPlayer(*self).GetRig().GetAnimCount()), hasKey))
        WarnAuthor("%s: no event %s in any animation", self->GetResName().c_str(), key);
    Register(*self, {kActionKey, key, kNoAnim, isGrouped != 0}, callback, data);
}

std::optional<bool> OnAnimKey(Self<PyModel> self, Arguments arguments) {
    RequireAnimations(*self, kAnimKey);
    const char *key;
    PyObject *value, *callback, *data = nullptr;
    int isGrouped = 0;
    arguments.Parse("OsO|Oi", &value, &key, &callback, &data, &isGrouped);
    const AnimIndex anim = ReadAnim(*self, value);
    if (int16_t(anim) < 0) Raise(PyExc_ValueError, "Invalid anim id or name!");
    if (!PyCallable_Check(callback)) Raise(PyExc_TypeError, "Invalid callback");
    if (!ExpectKey(*self, anim, key, isGrouped != 0)) return false;
    Register(*self, {kAnimKey, key, anim, isGrouped != 0}, callback, data);
    return {};
}

void Unregister(IModel &self, PyObject *callback, const char *key, Opt<PyObject *> value) {
    PyObject *given = value;
    const AnimIndex anim = given ? ReadAnim(self, given) : kNoAnim;
    if (callback != Py_None && !PyCallable_Check(callback)) Raise(PyExc_TypeError, "Invalid callback");
    const auto isMeant = [&](const ModelEvent &event) {
        return event.condition.key == key && event.condition.anim == anim && event.Find(callback);
    };
    game::IGame &game = *g_interfaces.game;
    while (ModelEvent *event = game::FindEvent<ModelEvent>(game, &self, isMeant)) game.RemoveEvent(event);
}
void ClearEvents(IModel &self) { g_interfaces.game->RemoveEvents(&self); }

void SetLodCallback(Self<PyModel> self, PyObject *callable) {
    if (callable == Py_None) return self->SetLodCallback({});
    // Shared, because the model calls copies of the function.
    const auto callback = std::make_shared<PyCallback>(callable, nullptr);
    const auto last = std::make_shared<int>(-1);
    self->SetLodCallback([callback, last](LodLevel level) {
        if (std::exchange(*last, int(level)) == int(level)) return;
        PyCallback(*callback).Invoke(Ref::Take(Py_BuildValue("(i)", int(level))).Get());
    });
    self.Held().lodCallback = callback;
}

constexpr Methods<PyModel> kMethods = {
    Method<OnTransit>(
        "register_on_transit_event",
        "register_on_transit_event(callback, data = None)\n"
        "Calls callback(model, animation[, data]) shortly before the end of an animation, when it is time to start the "
        "next one. How long before is the TransitTime of the animation in the .ags file."),
    Method<OnEnd<kEnd>>("register_on_end_event", "register_on_end_event(callback, multiple = True, data = None)\n"
                                                 "Calls callback(model[, data]) at the end of each animation, and of "
                                                 "each round of a loop. If multiple is False, it is called only once."),
    Method<OnEnd<kSeqEnd>>("register_seq_end_event", "register_seq_end_event(callback, multiple = True, data = None)\n"
                                                     "Calls callback(model[, data]) at the end of a sequence."),
    Method<OnActionKey>("register_action_key_event",
                        "register_action_key_event(key, callback, data = None, grouped = 0)\n"
                        "Calls callback(model, animation, event[, data]) for each event with this name, in any "
                        "animation. If grouped is 1, key is the name of a group of events."),
    Method<OnAnimKey>("register_anim_key_event",
                      "register_anim_key_event(anim, key, callback, data = None, grouped = 0)\n"
                      "Like register_action_key_event, for one animation. Returns False if it has no such event."),
    Method<Unregister>("unregister_event", "unregister_event(callback, key[, anim])\n"
                                           "Ends the calls for an event, where key and anim are those of the "
                                           "registration. For ends of animations, key is \"end\"."),
    Method<ClearEvents>("clear_events", "clear_events()\n"
                                        "Ends all callbacks of the model."),
};
constexpr Attributes<PyModel> kAttributes = {WriteOnly<SetLodCallback>(
    "lod_callback", nullptr,
    "callable, write-only: Called with the new level of detail, as an int, whenever it changes.")};

} // namespace

bool AddModelEventMethods(PyObject *) { return AddMethods<PyModel>(kMethods) && AddAttributes<PyModel>(kAttributes); }

} // namespace kivo::world
