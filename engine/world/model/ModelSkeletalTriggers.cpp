// When the triggers of a character start and end: those in the description of its first mesh, and those of scripts.

#include "engine/common/Hash.h"
#include "engine/world/anim/Animator.h"
#include "engine/world/mesh/MeshSkeletalData.h"
#include "engine/world/model/ModelSkeletal.h"
#include "engine/world/model/SocketTriggers.h"
#include "engine/world/space/GraphOperation.h"

namespace kivo::world {

// A trigger may move a node, whose listeners may release the model. So this keeps the mesh alive.
template <class Visit>
void ModelSkeletal::ForEachTrigger(Visit visit) {
    if (GetMeshCount() == 0 || GetSkelData(0).GetAnimEntries().triggers.empty()) return;
    const GraphOperation operation;
    const common::Held<MeshSkeletalData> data = common::Hold(&GetSkelData(0));
    for (const AnimTrigger &trigger : data->GetAnimEntries().triggers) visit(trigger);
}

template <class Visit>
void ModelSkeletal::ForEachTriggerOf(AnimIndex index, Visit visit) {
    const SkelAnimation *anim = index == kNoAnim ? nullptr : animator_->GetAnim(index);
    if (!anim) return;
    ForEachTrigger([&, hash = anim->nameHash](const AnimTrigger &trigger) {
        if (trigger.animHash == hash) visit(trigger);
    });
}

// The same listeners may also add and clear triggers. So clearing only disarms a trigger, and StepTriggers removes it.
template <class Visit>
void ModelSkeletal::ForEachRuntimeTrigger(Visit visit) {
    const GraphOperation operation;
    for (size_t i = 0; i < runtimeTriggers_.size(); ++i) visit(*runtimeTriggers_[i]);
}

// --- Every frame. Hot path for models without triggers

void ModelSkeletal::StepTriggers() {
    if (GetMeshCount() == 0 || (runtimeTriggers_.empty() && GetSkelData(0).GetAnimEntries().triggers.empty())) return;
    const GraphOperation operation;
    const std::span<const AnimEventRecord> queued = animator_->GetEvents();
    std::vector<AnimEventRecord> events(queued.begin(), queued.end());
    // Animations that are only fading out must not start anything, because nothing would end it.
    if (GetMover() == Mover::Clip)
        std::erase_if(events, [&](const AnimEventRecord &event) { return !animator_->FindState(event.anim); });
    for (const AnimEventRecord &event : events)
        ForEachTrigger([&](const AnimTrigger &trigger) {
            if (trigger.animHash == event.animHash && trigger.eventHash == event.nameHash) FireTrigger(trigger, *this);
        });

    // Notify only once. What is started afterwards, over the last pose, has to keep playing.
    const SkelAnimation *anim = animator_->GetAnim(kNoAnim);
    const bool hasEnded = GetMover() == Mover::Clip && anim && !anim->loop && animator_->GetCurrentState().IsAtEnd();
    if (!std::exchange(hasAnimEnded_, hasEnded) && hasEnded) OnAnimStopped(animator_->GetCurrentAnim());

    RecordEndedLayers();

    ForEachRuntimeTrigger([](TriggerEx &trigger) { trigger.KeepAlive(); });
    std::erase_if(runtimeTriggers_, [](const TriggerEx::Pointer &trigger) { return trigger->IsSpent(); });

    for (const AnimEventRecord &event : events)
        ForEachRuntimeTrigger([&](TriggerEx &trigger) {
            if (!trigger.isArmed || trigger.order.anim != event.anim || trigger.order.eventHash != event.nameHash)
                return;
            trigger.isArmed = !(trigger.order.flags & TriggerRequest::kPlayOnce);
            trigger.Fire();
        });
}

// --- Ending triggers

void ModelSkeletal::OnAnimChanged(AnimIndex previous) {
    ForEachTriggerOf(previous,
                     [&](const AnimTrigger &trigger) { EndTrigger(trigger, *this, trigger.respondsToChange); });
    ForEachTrigger([&](const AnimTrigger &trigger) { ResetEffect(trigger, *this); });
}

// An object of a layer stays if another animation that is playing starts the same one.
void ModelSkeletal::EndLayerTriggers(AnimIndex anim, bool AnimTrigger::*responds) {
    const auto plays = [&](uint32_t animHash) {
        const auto isIt = [&](const SkelPlayState &state) {
            return state.location && animator_->GetRig().GetAnim(state.location).nameHash == animHash;
        };
        return isIt(animator_->GetCurrentState()) || std::ranges::any_of(animator_->GetLayers(), isIt);
    };
    ForEachTriggerOf(anim, [&](const AnimTrigger &trigger) {
        bool isShared = false;
        ForEachTrigger([&](const AnimTrigger &other) {
            isShared |= other.animHash != trigger.animHash && other.action == AnimTrigger::Action::Start &&
                        other.socket == trigger.socket && other.object == trigger.object && plays(other.animHash);
        });
        if (!isShared) EndTrigger(trigger, *this, trigger.*responds);
    });
}

bool ModelSkeletal::Plays(AnimIndex anim) const {
    const SkelPlayState *state = animator_->FindState(anim);
    return state && state->clock.IsPlaying() && animator_->IsMoving();
}

void ModelSkeletal::RecordEndedLayers() {
    for (size_t i = 0; i < layers_.size(); ++i) {
        const AnimIndex anim = layers_[i].anim;
        const bool hasEnded = !Plays(anim);
        if (std::exchange(layers_[i].hasEnded, hasEnded) || !hasEnded) continue;
        EndLayerTriggers(anim, &AnimTrigger::respondsToStop);
        ForEachRuntimeTrigger([&](TriggerEx &trigger) {
            if (trigger.order.anim == anim) trigger.StopOnSwitch();
        });
    }
}

void ModelSkeletal::OnLayersChanged() {
    const std::vector<Layer> before = std::exchange(layers_, {});
    for (const SkelPlayState &layer : animator_->GetLayers())
        layers_.push_back({animator_->GetRig().GetGlobalIndex(layer.location)});
    for (const Layer &layer : before)
        if (!animator_->FindState(layer.anim)) EndLayerTriggers(layer.anim, &AnimTrigger::respondsToChange);
    EndRuntimeTriggers();
}

void ModelSkeletal::EndRuntimeTriggers() {
    ForEachRuntimeTrigger([&](TriggerEx &trigger) {
        if (!Plays(trigger.order.anim)) trigger.StopOnSwitch();
    });
}

void ModelSkeletal::OnAnimStopped(AnimIndex anim) {
    NotifyAnimStopped(anim);
    EndRuntimeTriggers();
}

void ModelSkeletal::OnLeaveScene(IScene &scene) {
    Model::OnLeaveScene(scene);
    ForEachRuntimeTrigger([](TriggerEx &trigger) { trigger.DropEffect(); });
    ForEachTrigger([&](const AnimTrigger &trigger) {
        if (trigger.type != AnimTrigger::Type::Bone) ReleaseSocketObj(trigger.socket, trigger.object);
    });
}

void ModelSkeletal::OnSocketsRemoved(uint32_t first, uint32_t count) {
    ForEachRuntimeTrigger([&](TriggerEx &trigger) {
        uint16_t &socket = trigger.order.socket;
        if (socket == ModelBinding::kNone || socket < first) return;
        if (socket < first + count)
            trigger.isArmed = false;
        else
            socket = uint16_t(socket - count);
    });
    Model::OnSocketsRemoved(first, count);
}

// --- Triggers of the description

void ModelSkeletal::FireAnimTriggers(AnimIndex anim) {
    ForEachTriggerOf(anim, [&](const AnimTrigger &trigger) { FireTrigger(trigger, *this); });
}

void ModelSkeletal::NotifyAnimStopped(AnimIndex anim) {
    ForEachTriggerOf(anim, [&](const AnimTrigger &trigger) { EndTrigger(trigger, *this, trigger.respondsToStop); });
}

void ModelSkeletal::CacheAnimation(AnimIndex anim, AnimCacheMode mode) {
    const Rig &rig = animator_->GetRig();
    if (const AnimLocation location = rig.LocateAnim(anim)) rig.GetSet(location.set).SetCacheMode(location.anim, mode);
    ForEachTriggerOf(anim, [&](const AnimTrigger &trigger) {
        const bool playsEvent = trigger.type == AnimTrigger::Type::Speaker && trigger.createsEvent;
        if (trigger.action == AnimTrigger::Action::Start && !playsEvent)
            CreateSocketObj(trigger.socket, trigger.object);
    });
}

void ModelSkeletal::PauseSound(bool paused) {
    ForEachTrigger([&](const AnimTrigger &trigger) { PauseTrigger(trigger, *this, paused); });
}

// --- Triggers of scripts

void ModelSkeletal::AddRuntimeTrigger(TriggerRequest order) {
    // The new trigger replaces the one for the same event and socket, and ends what an earlier one has left playing
    // there.
    ForEachRuntimeTrigger([&](TriggerEx &trigger) {
        if (trigger.order.anim != order.anim || trigger.order.socket != order.socket) return;
        if (trigger.isArmed && trigger.order.eventHash != order.eventHash) return;
        trigger.isArmed = false;
        trigger.DropEffect();
    });
    if (TriggerEx::Pointer trigger = TriggerEx::Create(std::move(order), *this))
        runtimeTriggers_.push_back(std::move(trigger));
}

void ModelSkeletal::ClearTrigger(AnimIndex anim, const char *event, uint16_t socket) {
    const bool clearsAll = !event || !*event;
    ForEachRuntimeTrigger([&](TriggerEx &trigger) {
        const TriggerRequest &order = trigger.order;
        const bool isNamed = clearsAll || (order.eventHash == common::HashString(event) &&
                                           (socket == ModelBinding::kNone || socket == order.socket));
        if (order.anim == anim && isNamed) trigger.isArmed = false;
    });
}

void ModelSkeletal::ClearAllTriggers() {
    ForEachRuntimeTrigger([](TriggerEx &trigger) {
        if (std::exchange(trigger.isArmed, false)) trigger.StopOnSwitch();
    });
}

} // namespace kivo::world
