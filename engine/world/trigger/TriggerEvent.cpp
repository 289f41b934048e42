/*
 * Changes light, fog, effects, models and groups of objects in response to a trigger. SceneTrigger
 * calls OnEnter and OnLeave when the position crosses the box, and Update while some event still
 * returns true. Reset and OnRemove end an event early. Targets are looked up by name when they are
 * needed instead of being stored, so they may be loaded or removed between calls. Colour and
 * opacity overrides are registered under the event's own address, so the same event has to take
 * them back. What the numbers in record.values mean depends on the kind of event.
 */
#include "engine/world/trigger/TriggerEvent.h"

#include "engine/world/anim/Animator.h"
#include "engine/world/model/InstanceMover.h"
#include "engine/world/model/ModelSkeletal.h"
#include "engine/world/objects/IObjectMgr.h"
#include "engine/world/objects/Light.h"
#include "engine/world/scene/ObjectGroup.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/scene/SceneNode.h"
#include "engine/world/sfx/ISfxBase.h"

namespace kivo::world {

using math3d::Vector3;

namespace {

constexpr float kBlendTime = 2000; // milliseconds

// Base class of events with a target. A file can be loaded twice, so a target from the trigger's own file is preferred
// to others with the same name.
class TargetEvent : public TriggerEvent {
public:
    // Accepts any kind of object with the name, without regard to the kind of the event.
    bool HasTarget(Scene &scene) const override {
        return Find(scene, TypeId::kModel) || Find(scene, TypeId::kSfx) || Find(scene, TypeId::kLight) ||
               FindGroup(scene, record.target);
    }

protected:
    ISpaceObject *Find(const Scene &scene, uint32_t typeId) const {
        ISpaceObject *found = nullptr;
        // The callback returns true to go on. The first match is kept as a fallback, and a later
        // one replaces it only if it is from the trigger's own file, which also ends the search.
        ObjectQuery query([&](ISpaceObject &object, int) {
            const bool isOwn = IsOwn(object);
            if (isOwn || !found) found = &object;
            return !isOwn;
        });
        // An empty name must not reach the query. It finds nothing.
        if (IObjectMgr *manager = record.target.empty() ? nullptr : scene.GetObjectMgr(typeId))
            manager->QueryObjects(query, record.target.c_str());
        return found;
    }
    IModel *FindModel(const Scene &scene) const { return AsModel(Find(scene, TypeId::kModel)); }
    ISfxBase *FindEffect(const Scene &scene) const { return AsSfx(Find(scene, TypeId::kSfx)); }

    static ObjectGroup *FindGroup(Scene &scene, const std::string &name) {
        return static_cast<ObjectGroup *>(scene.GetObjectGroup(name.c_str(), false));
    }
    // Always false for a chunk of terrain, because it contains only a part of each group.
    bool HasOwnMembers(ObjectGroup &group) const {
        bool hasAny = false;
        // Stops at the first member from the trigger's own file, since one is enough.
        ObjectQuery query([&](ISpaceObject &object, int) { return !(hasAny = IsOwn(object)); });
        if (layer_ && !layer_->IsChunk()) group.ForEach(query);
        return hasAny;
    }
    void ForEachTarget(ObjectGroup &group, auto visit) const {
        // Decided in a pass of its own before any visit, because a member from another file may
        // come first, and whether it counts depends on those after it. If no member is the
        // trigger's own, all are visited.
        const bool onlyOwn = HasOwnMembers(group);
        ObjectQuery query([&](ISpaceObject &object, int) {
            if (!onlyOwn || IsOwn(object)) visit(object);
        });
        group.ForEach(query);
    }

private:
    // Without a layer, no object counts as the trigger's own, so Find returns the first match and
    // ForEachTarget visits the whole group.
    bool IsOwn(const ISpaceObject &object) const { return layer_ && SceneNode::GetLayer(object) == layer_; }
};

// --- Light and fog

// The scene advances the fade.
class SceneAmbientEvent final : public TriggerEvent {
    void OnEnter(Scene &scene, double now) override {
        SceneEnvironment &environment = scene.GetEnvironment();
        environment.ambientColor.Override(this, ToColor(record.values[0]), now, kBlendTime);
        // The background gets no blend time, unlike the ambient colour.
        environment.OverrideBackground(this, record.values[0]);
    }
    void OnLeave(Scene &scene, double now) override {
        scene.GetEnvironment().ambientColor.RemoveOverride(this, now, kBlendTime);
        scene.GetEnvironment().OverrideBackground(this, {});
    }
    // Passes no times, so nothing is left to fade after a reset.
    void Reset(Scene &scene, bool) override {
        scene.GetEnvironment().ambientColor.RemoveOverride(this);
        scene.GetEnvironment().OverrideBackground(this, {});
    }
};

class SceneFogEvent final : public TriggerEvent {
    void OnEnter(Scene &scene, double now) override {
        FogDesc &fog = scene.GetEnvironment().fog;
        const auto [color, start, height, unused] = record.values;
        fog.color.Override(this, ToColor(color), now, kBlendTime);
        // Start and height are optional, the colour is not. Both are whole numbers that are
        // converted, unlike the speed of a route, which is stored as the bits of a float.
        if (start != record.kNoValue) fog.start.Override(this, float(start), now, kBlendTime);
        if (height != record.kNoValue) fog.custom0.Override(this, float(height), now, kBlendTime);
    }
    void OnLeave(Scene &scene, double now) override {
        ForEachValue(scene, [&](auto &value) { value.RemoveOverride(this, now, kBlendTime); });
    }
    bool Update(Scene &scene, double now) override {
        bool isFading = false;
        // Nothing else in this class moves the fades on, so the trigger has to keep running until
        // all three are done. The |= makes sure that each value advances even if an earlier one is
        // still fading.
        ForEachValue(scene, [&](auto &value) { isFading |= value.Advance(now); });
        return isFading;
    }
    void Reset(Scene &scene, bool) override {
        ForEachValue(scene, [&](auto &value) { value.RemoveOverride(this); });
    }

    // The colour and the numbers have different transition types, so `visit` has to be a generic
    // callable.
    static void ForEachValue(Scene &scene, auto visit) {
        FogDesc &fog = scene.GetEnvironment().fog;
        visit(fog.color), visit(fog.start), visit(fog.custom0);
    }
};

class SceneLightEvent final : public TargetEvent {
    void OnEnter(Scene &scene, double now) override {
        Change(scene,
               [&](ColorTransition &color) { color.Override(this, ToColor(record.values[0]), now, kBlendTime); });
    }
    void OnLeave(Scene &scene, double now) override {
        Change(scene, [&](ColorTransition &color) { color.RemoveOverride(this, now, kBlendTime); });
    }
    bool Update(Scene &scene, double now) override {
        bool isFading = false;
        // If the light is not found, the callback does not run and the result stays false, which
        // ends the updates.
        Change(scene, [&](ColorTransition &color) { isFading = color.Advance(now); });
        return isFading;
    }
    void Reset(Scene &scene, bool) override {
        Change(scene, [&](ColorTransition &color) { color.RemoveOverride(this); });
    }

    // Looks the light up on every call, and does nothing without one. The commit follows each
    // change of the transition, so callers don't have to think of it.
    void Change(Scene &scene, auto change) const {
        ISpaceObject *light = Find(scene, TypeId::kLight);
        if (!light) return;
        change(Light::Of(*light).GetDiffuseTransition());
        Light::Of(*light).CommitDiffuse();
    }
};

// --- Objects

// Stops an effect that is playing, or starts one that is not. Undoes that when the position leaves.
class SceneSfxEvent final : public TargetEvent {
    void OnEnter(Scene &scene, double) override {
        ISfxBase *effect = FindEffect(scene);
        if (!effect) return;
        // Has to be read before the effect is changed. It is stored because OnLeave must reverse
        // this choice, whatever state the effect is in by then.
        hasStarted_ = effect->GetState() != SfxState::Active;
        hasStarted_ ? effect->Restart() : effect->Shutdown();
    }
    void OnLeave(Scene &scene, double) override {
        if (ISfxBase *effect = FindEffect(scene)) hasStarted_ ? effect->Shutdown() : effect->Restart();
    }
    void Reset(Scene &scene, bool wasInside) override {
        // If the position had already left, OnLeave has run, and a second call would start or stop
        // the effect again.
        if (wasInside) OnLeave(scene, 0);
    }

    bool hasStarted_ = false;
};

class SceneModelEvent final : public TargetEvent {
    // Once the model has been found, the flag stays set until it is hidden, reset or removed, even
    // if a later visit does not find it.
    void OnEnter(Scene &scene, double) override { hasPlayed_ |= Play(scene, record.values[0]); }
    void OnLeave(Scene &scene, double) override {
        // Values from kNoAnim up mean that there is no animation for leaving.
        if (record.values[1] < kNoAnim) Play(scene, record.values[1]);
    }
    bool Update(Scene &scene, double) override {
        if (!hasPlayed_ || !(record.function & record.kHideAtEnd)) return false;
        IModel *model = FindModel(scene);
        const ModelSkeletal *character = ModelSkeletal::Of(model);
        // Asks for more updates while the model is missing or its animation still plays. A model
        // that is not skeletal has no animation to wait for, so it is hidden at the first update.
        if (!model || (character && character->GetAnimPlayer().GetCurrentState().clock.IsPlaying())) return true;
        model->SetVisible(false);
        // This is an assignment: it clears the flag, so that the model is hidden only once per
        // play, and returns false to end the updates.
        return hasPlayed_ = false;
    }
    void Reset(Scene &scene, bool) override {
        hasPlayed_ = false;
        IModel *model = FindModel(scene);
        if (model) model->SetVisible(true);
        if (ModelSkeletal *character = ModelSkeletal::Of(model)) character->StopAnimation();
    }
    // Leaves the model as it is, because something else may have changed it since.
    void OnRemove(Scene &, bool) override { hasPlayed_ = false; }

    // Shows the model first, because an earlier visit may have hidden it at the end of its
    // animation. The result tells whether there is a model, not whether an animation has started.
    bool Play(Scene &scene, uint32_t animation) const {
        IModel *model = FindModel(scene);
        if (model) model->SetVisible(true);
        if (ModelSkeletal *character = ModelSkeletal::Of(model)) character->PlayAnimation(AnimIndex(animation));
        return model != nullptr;
    }

    bool hasPlayed_ = false;
};

// Fades out a model, an effect, or the models of a group while the position is inside.
class SceneVisibilityEvent final : public TargetEvent {
    // A full fade takes 1 / 0.0037, or about 270 milliseconds.
    static constexpr float kRate = 0.0037f; // opacity per millisecond

    // Leaves opacity_ alone, so a change of direction continues from the current value. After 100
    // milliseconds of fading out, the opacity is 0.63, and fading back in takes another 100.
    void OnEnter(Scene &, double now) override { rate_ = -kRate, lastTime_ = now; }
    void OnLeave(Scene &, double now) override { rate_ = kRate, lastTime_ = now; }
    bool Update(Scene &scene, double now) override {
        if (rate_ == 0) return false;
        const float wanted = opacity_ + float(now - std::exchange(lastTime_, now)) * rate_;
        Show(scene, std::clamp(wanted, 0.f, 1.f));
        // Show has stored the clamped value, so a difference means that the fade went past its
        // end. For example, from 0.02, a step of 16 milliseconds gives 0.02 - 0.0592 = -0.0392.
        // That is shown as 0, and the fade stops. A fade that lands exactly on 0 or 1 takes one
        // more update.
        if (opacity_ != wanted) rate_ = 0;
        return rate_ != 0;
    }
    void Reset(Scene &scene, bool) override {
        Show(scene, 1);
        rate_ = 0;
    }

    // The first kind of target that is found wins: model, effect, then group. The opacity is
    // stored even if there is no target, so the fade still comes to an end.
    void Show(Scene &scene, float opacity) {
        opacity_ = opacity;
        if (IModel *model = FindModel(scene))
            model->SetOpacity(this, opacity);
        else if (ISfxBase *effect = FindEffect(scene))
            effect->SetOpacity(this, opacity);
        else if (ObjectGroup *group = FindGroup(scene, record.target))
            FadeGroup(*group, opacity);
    }

    void FadeGroup(ObjectGroup &group, float opacity) {
        // Without members of its own, the event fades the group as a whole. Otherwise only its own
        // models fade, and other objects in the group keep their opacity.
        if (!HasOwnMembers(group)) return group.SetOpacity(this, opacity);
        ForEachTarget(group, [&](ISpaceObject &object) {
            if (IModel *model = AsModel(&object)) model->SetOpacity(this, opacity);
        });
    }

    double lastTime_ = 0;
    float opacity_ = 1;
    // Negative while fading out, positive while fading in, and 0 when there is nothing to do.
    float rate_ = 0;
};

// Moves a model or the objects of a group along a line while the position is inside. From the end, they continue at the
// start.
class SceneRouteEvent final : public TargetEvent {
    void OnEnter(Scene &, double) override { isRunning_ = true; }
    void OnLeave(Scene &, double) override { isRunning_ = false; }
    void Reset(Scene &, bool) override {
        isRunning_ = false;
        lastTime_.reset();
    }
    bool Update(Scene &scene, double now) override {
        if (!isRunning_) return false;
        // The first update after a reset has no earlier time to measure from, so it only records
        // the current one and moves nothing.
        const std::optional<double> before = std::exchange(lastTime_, now);
        // The speed is in units per second and the time in milliseconds. At speed 5, an update
        // after 20 milliseconds gives a step of 0.1.
        step_ = float(now - before.value_or(now)) * 0.001f * std::bit_cast<float>(record.values[0]);
        length_ = (record.end - record.start).Length();
        // Advance divides by the length, so a route without a usable one moves nothing. The result
        // is still true, because the record can be edited while the event runs.
        if (!before || !std::isfinite(step_) || !std::isnormal(length_)) return true;

        if (IModel *model = FindModel(scene))
            Move(*model);
        else if (ObjectGroup *group = FindGroup(scene, record.target))
            ForEachTarget(*group, [&](ISpaceObject &object) { Move(object); });
        return true;
    }

    Vector3 Advance(const Vector3 &position) const {
        const Vector3 direction = (record.end - record.start) * (1 / length_);
        // `from` is how far along the line the object already is. No progress is stored, so the
        // objects of a group keep their distances along the route and their offsets to the side.
        const float from = direction.Dot(position - record.start), to = from + step_;
        // Written as a negation so that NaN is caught as well. An object that would still be
        // before the start after the step stays where it is.
        if (!(to >= 0)) return position;
        // Adds only the difference along the line. With length 10, an object at 9.5 and a step of
        // 1, `to` is 10.5, which wraps to 0.5, so the object moves by -9.
        return position + direction * ((to > length_ ? std::fmod(to, length_) : to) - from);
    }
    void Move(ISpaceObject &object) {
        IModel *model = AsModel(&object);
        // A model with instances has a position for each of them, so moving its one node is not
        // enough.
        if (model && model->GetInstanceCount() > 0) return MoveInstances(*model);
        ISpaceNode &node = *object.GetSpaceNode();
        node.SetWorldPosition(Advance(node.GetWorldPosition()));
    }
    void MoveInstances(IModel &model) {
        instances_.Move(model, [this](const Vector3 &position) { return Advance(position); });
        // The clone nodes take their positions from the instance matrices, whose row 3 is the
        // translation, so the matrices have to be moved first.
        for (int i = 0; i < model.GetInstanceCount(); ++i)
            if (ISpaceNode *node = model.GetCloneNode(uint32_t(i)))
                node->SetWorldPosition(model.GetInstanceMatrix(i).GetRow(3));
    }

    // Empty until the first update after construction or a reset.
    std::optional<double> lastTime_;
    bool isRunning_ = false;
    // Only valid during Update.
    float step_ = 0, length_ = 0;
    InstanceMover instances_;
};

std::unique_ptr<TriggerEvent> NewEvent(TriggerEventKind kind) {
    using enum TriggerEventKind;
    switch (kind) {
    case Sfx:
        return std::make_unique<SceneSfxEvent>();
    case Model:
        return std::make_unique<SceneModelEvent>();
    case Light:
        return std::make_unique<SceneLightEvent>();
    case Fog:
        return std::make_unique<SceneFogEvent>();
    case Ambient:
        return std::make_unique<SceneAmbientEvent>();
    case Visibility:
        return std::make_unique<SceneVisibilityEvent>();
    case Route:
        return std::make_unique<SceneRouteEvent>();
    // These kinds are valid, so their records are kept and count as events, but no class here
    // gives them behaviour of their own.
    case Speaker:
    case Physics:
    case Sky:
        return std::make_unique<TriggerEvent>();
    }
    // Reached if the value is not one of the enumerators. The switch has no default, so a compiler
    // can warn when a new kind is not handled.
    return nullptr;
}

} // namespace

std::unique_ptr<TriggerEvent> TriggerEvent::Create(TriggerEventKind kind, const SceneNode *layer) {
    std::unique_ptr<TriggerEvent> event = NewEvent(kind);
    // An unknown kind stays null, and callers have to check for that. The layer may be null too,
    // and the event does not own it.
    if (event) event->record.kind = kind, event->layer_ = layer;
    return event;
}

} // namespace kivo::world
