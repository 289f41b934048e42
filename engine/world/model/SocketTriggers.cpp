#include "engine/world/model/SocketTriggers.h"

#include "engine/audio/IAudio.h"
#include "engine/audio/IAudioEvent.h"
#include "engine/common/NumberText.h"
#include "engine/world/anim/Animator.h"
#include "engine/world/mesh/SocketData.h"
#include "engine/world/model/ModelSkeletal.h"
#include "engine/world/sfx/ISfxBase.h"
#include "engine/world/sound/Speaker.h"
#include "engine/world/space/Transform.h"

namespace kivo::world {

using common::LogError;
using Type = AnimTrigger::Type;

namespace {

constexpr float kOutOfSight = 1000000;
constexpr uint32_t kForbidsShakes = 0x100000, kMuted = 0x10000000; // flags of a node

ISpaceObject *GetObject(const AnimTrigger &trigger, Model &model, bool make) {
    return model.GetSocketObj(trigger.socket, trigger.object, make);
}

// --- Bones

void FireBone(const AnimTrigger &trigger, ModelSkeletal &model, bool starts) {
    if (trigger.bone == kNoBone) return;
    model.GetAnimPlayer().SetBoneDisconnected(trigger.bone, !starts);
    math3d::Matrix away;
    away.MakeTranslation(kOutOfSight, kOutOfSight, kOutOfSight);
    if (!starts) model.SetBoneMatrix(trigger.bone, away);
}

// --- Effects

void StopEffect(ISfxBase &effect, bool smoothly) {
    if (smoothly && effect.GetState() < SfxState::ShuttingDown) effect.SetState(SfxState::ShuttingDown);
    if (smoothly) return;
    effect.Shutdown();
    effect.SetVisible(false);
}

void RestartEffect(ISfxBase &effect) {
    if (effect.GetSpaceNode()->GetScene()) effect.Restart();
    effect.SetVisible(true);
}

void LeaveInPlace(ISpaceNode &node, const Transform &transform) {
    node.SetInheritFlags(node.GetInheritFlags() & ~Inherit::kPlacement);
    node.SetLocalTransform(transform);
}

void PlaceAtSocket(ISpaceNode &node, Model &model, uint16_t socket) {
    const uint32_t bindType = model.GetSocket(socket)->bindType;
    node.SetInheritFlags((node.GetInheritFlags() & ~Inherit::kPlacement) | (bindType & Inherit::kPlacement));
    node.SetLocalTransform({});
    if (bindType & SocketData::kBindOnce) LeaveInPlace(node, Transform(node.GetWorldTransform()));
}

void FireEffect(const AnimTrigger &trigger, ModelSkeletal &model, bool starts) {
    ISpaceObject *object = GetObject(trigger, model, starts);
    ISfxBase *effect = AsSfx(object);
    if (object && !effect) LogError("%s has invalid sfx trigger!", model.GetResName().c_str());
    if (!effect) return;
    if (!starts) return StopEffect(*effect, trigger.stopsSmoothly);

    TuneEffect(*effect, model);
    if (!model.IsPresent()) {
        // A new effect would start by itself, and appear later, together with the model.
        if (effect->GetState() == SfxState::Inactive) StopEffect(*effect, false);
        return;
    }
    if (effect->GetState() != SfxState::Active) {
        effect->FreezeTransform(false);
        PlaceAtSocket(*effect->GetSpaceNode(), model, trigger.socket);
        RestartEffect(*effect);
        effect->FreezeTransform(true);
    }
    if (trigger.endSocket >= 0) effect->AttachEndPos(&model, trigger.endSocket, true);
}

// --- Models

template <class Visit>
void ForEachSocketEffect(Model &model, bool make, Visit visit) {
    for (uint32_t socket = 0; model.GetSocket(socket); ++socket)
        for (uint16_t slot = 0; const SocketObjectData *bound = model.GetBoundObject(socket, slot); ++slot)
            if (bound->GetKind() == SocketObjectData::Kind::Sfx)
                if (ISfxBase *effect = AsSfx(model.GetSocketObj(socket, slot, make))) visit(*effect);
}

void FireModel(const AnimTrigger &trigger, ModelSkeletal &owner, bool starts) {
    Model *model = Model::Of(GetObject(trigger, owner, starts));
    if (!model) return;
    if (!starts) {
        ForEachSocketEffect(*model, false, [](ISfxBase &effect) { StopEffect(effect, false); });
        return owner.ReleaseSocketObj(trigger.socket, trigger.object);
    }
    if (ModelSkeletal *character = ModelSkeletal::Of(model)) character->PlayAnimation(0, {{0, TransitType::None}});
    if (utils::PlayClock *clock = model->GetAnimClock(AnimType::Track)) {
        clock->SetPosition(0);
        clock->Play();
    }
    ForEachSocketEffect(*model, true, [](ISfxBase &effect) {
        if (effect.GetState() != SfxState::Active) RestartEffect(effect);
    });
    model->SetVisible(true);
}

// --- Sounds

template <class Set>
void SetParameter(const AnimTrigger &trigger, Set set) {
    const size_t colon = trigger.parameter.find(':');
    float value = 0;
    if (colon == std::string::npos) return;
    common::ReadNumber(std::string_view(trigger.parameter).substr(colon + 1), value);
    set(trigger.parameter.substr(0, colon).c_str(), value);
}

void PlayNewEvent(const AnimTrigger &trigger, const Model &model) {
    audio::IAudio *audio = common::g_interfaces.audio;
    const SocketObjectData *bound = model.GetBoundObject(trigger.socket, trigger.object);
    if (!audio || !audio->IsInitialized() || !bound || !bound->IsSoundEvent()) return;
    // One-shot, because nothing would ever stop a loop.
    audio::IAudioEvent *event = audio->CreateEvent(bound->path.c_str() + bound->path.find(':') + 1, true);
    if (!event) return;
    event->SetAutoRelease();
    SetParameter(trigger, [&](const char *name, float value) { event->SetParameter(name, value); });
    event->Set3DAttributes(model.GetSpaceNode()->GetWorldPosition(), {});
    event->Play();
    event->SetVolume(model.volume);
}

void FireSpeaker(const AnimTrigger &trigger, ModelSkeletal &model, bool starts) {
    if (starts && trigger.createsEvent) return PlayNewEvent(trigger, model);
    ISpaceObject *object = GetObject(trigger, model, starts);
    Speaker *speaker = Speaker::Of(object);
    if (object && !speaker) LogError("Invalid trigger, object is not a speaker!");
    if (!speaker) return;
    if (!starts) return model.ReleaseSocketObj(trigger.socket, trigger.object);
    speaker->Stop();
    speaker->SetVolume(model.volume);
    speaker->SetPriority(model.soundPriority);
    SetParameter(trigger, [&](const char *name, float value) { speaker->SetEventParameter(name, value); });
    speaker->Play();
}

} // namespace

float GetTriggerVolume(const Model &model) { return model.GetSpaceNode()->GetFlag() & kMuted ? 0 : model.volume; }

void TuneEffect(ISfxBase &effect, const Model &model) {
    effect.SetControlFlag(model.GetSpaceNode()->GetFlag() & kForbidsShakes);
    effect.SetVolume(GetTriggerVolume(model));
    effect.SetSoundPriority(model.soundPriority);
}

void FireTrigger(const AnimTrigger &trigger, ModelSkeletal &model) {
    if (trigger.action == AnimTrigger::Action::None || !model.GetSpaceNode()) return;
    const bool starts = trigger.action == AnimTrigger::Action::Start;
    switch (trigger.type) {
    case Type::Sfx:
        return FireEffect(trigger, model, starts);
    case Type::Speaker:
        return FireSpeaker(trigger, model, starts);
    case Type::Model:
        return FireModel(trigger, model, starts);
    case Type::Bone:
        return FireBone(trigger, model, starts);
    case Type::Morph:
        return;
    }
}

void EndTrigger(const AnimTrigger &trigger, ModelSkeletal &model, bool responds) {
    ISpaceObject *object = GetObject(trigger, model, false);
    if (!object) return;
    if (trigger.type == Type::Sfx) {
        if (ISfxBase *effect = AsSfx(object); effect && responds) StopEffect(*effect, trigger.stopsSmoothly);
        ISpaceNode *node = object->GetSpaceNode();
        if (node && trigger.staysInPlace) LeaveInPlace(*node, Transform(node->GetWorldTransform()));
    }
    const bool ownsSpeaker = trigger.type == Type::Speaker && !trigger.createsEvent && Speaker::Of(object);
    if (responds && (trigger.type == Type::Model || ownsSpeaker))
        model.ReleaseSocketObj(trigger.socket, trigger.object);
}

void ResetEffect(const AnimTrigger &trigger, ModelSkeletal &model) {
    const ISfxBase *effect = AsSfx(GetObject(trigger, model, false));
    if (effect && effect->GetState() == SfxState::Shutdown) model.ReleaseSocketObj(trigger.socket, trigger.object);
}

void PauseTrigger(const AnimTrigger &trigger, ModelSkeletal &model, bool paused) {
    if (Speaker *speaker = Speaker::Of(GetObject(trigger, model, false))) speaker->SetPaused(paused);
}

} // namespace kivo::world
