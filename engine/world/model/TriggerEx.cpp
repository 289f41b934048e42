#include "engine/world/model/TriggerEx.h"

#include "engine/audio/IAudio.h"
#include "engine/common/FrameTimeControl.h"
#include "engine/common/memory/ObjectPool.h"
#include "engine/world/model/Model.h"
#include "engine/world/model/SocketTriggers.h"
#include "engine/world/scene/IScene.h"
#include "engine/world/sfx/ISfxBase.h"
#include "engine/world/sfx/SfxCache.h"
#include "engine/world/sfx/SfxFactory.h"
#include "engine/world/space/Transform.h"

namespace kivo::world {

namespace {

constexpr float kFadeTime = 7 * 1000.f / 30, kNear = 1; // milliseconds
constexpr uint32_t kChosenInheritance = Inherit::kPlacement | Inherit::kAnimation;

auto &g_pool = *new common::ObjectPool<TriggerEx, 300>;

} // namespace

TriggerEx::Pointer TriggerEx::Create(TriggerRequest order, Model &owner) {
    return Pointer(g_pool.Alloc(std::move(order), owner));
}

void TriggerEx::Free::operator()(TriggerEx *trigger) const { g_pool.Free(trigger); }

TriggerEx::TriggerEx(TriggerRequest given, Model &owner)
    : order(std::move(given)), owner_(owner), effectLevel_(owner.GetEffectLevel()) {
    if (order.flags & TriggerRequest::kEffect) SfxCache::Instance().Prefetch(order.path.c_str(), effectLevel_);
}

bool TriggerEx::Follows() const {
    return order.socket != ModelBinding::kNone && !(order.flags & TriggerRequest::kDoNotAttach);
}

void TriggerEx::Fire() {
    const ISpaceNode *node = owner_.GetSpaceNode();
    if (!node) return;
    if (order.flags & TriggerRequest::kSound) {
        if (audio::IAudio *audio = common::g_interfaces.audio)
            audio->PlayEvent(order.path.c_str(), GetTriggerVolume(owner_), node->GetWorldPosition());
        return;
    }
    if (!node->GetScene() || (!GetEffect() && !CreateEffect())) return;
    if (!Follows()) PlaceEffect();
    fadeTime_ = -1;
    effect_->SetAlphaPercent(1);
    effect_->Restart();
}

bool TriggerEx::CreateEffect() {
    ISfxBase *effect = SfxCache::Instance().Get(order.path.c_str(), effectLevel_);
    if (!effect && !owner_.LoadsInBackground())
        effect = SfxFactory::Instance().CreateFromFile(order.path.c_str(), {effectLevel_});
    if (!effect) return false;
    TuneEffect(*effect, owner_);
    ISpaceNode *node = Follows() ? owner_.AttachToSocket(effect, order.socket, ModelBinding::kNone, 0)
                                 : owner_.GetSpaceNode()->GetScene()->AddObject(effect);
    if (!node) {
        common::LogError("fatal error! invalid trigger!");
        SafeReleaseWithChildren(*effect);
        return false;
    }
    node->SetInheritFlags(Follows() ? order.inheritFlags | ~kChosenInheritance : Inherit::kDefault);
    node->SetLocalTransform({});
    node->AddListener(this);
    if (Follows()) owner_.PropagatePostProcess(effect);
    effect_ = effect;
    effectParent_ = node->GetParent();
    return true;
}

void TriggerEx::PlaceEffect() {
    math3d::Matrix matrix = owner_.GetSpaceNode()->GetWorldMatrix();
    owner_.GetSocketMatrix(order.socket, matrix, BoundsSpace::World);
    const Transform transform = Transform::FromMatrix(matrix);
    ISpaceNode &node = *effect_->GetSpaceNode();
    if (order.inheritFlags & Inherit::kScale) node.SetScale(transform.scale);
    if (order.inheritFlags & Inherit::kRotation) node.SetRotation(transform.rotation);
    if (order.inheritFlags & Inherit::kPosition) node.SetPosition(transform.position);
}

void TriggerEx::KeepAlive() {
    if (!GetEffect()) return;
    const bool hasEnded = effect_->GetState() == SfxState::Shutdown;
    if (hasEnded || fadeTime_ > kFadeTime + kNear) return DropEffect();
    if (fadeTime_ < 0 || effect_->GetState() == SfxState::ShuttingDown) return;
    effect_->SetAlphaPercent(std::max(1 - fadeTime_ / kFadeTime, 0.f));
    fadeTime_ += float(FrameTimeControl::GetFrameTime());
}

void TriggerEx::StopOnSwitch() {
    if (!GetEffect() || effect_->GetState() == SfxState::Shutdown || fadeTime_ >= 0) return;
    if (order.flags & TriggerRequest::kSmoothStop) {
        if (effect_->GetState() == SfxState::ShuttingDown) return; // otherwise it would start to fade out again
        if (!effect_->IsLoop()) return effect_->SetState(SfxState::ShuttingDown);
        common::LogWarning("Can not use TRIGGER_SMOOTH_STOP for sfx trigger which is looping!");
        effect_->Shutdown();
    } else if (order.flags & TriggerRequest::kFadeOutStop) {
        fadeTime_ = 0;
    } else if (!(order.flags & TriggerRequest::kAutoStop)) {
        effect_->Shutdown();
    }
}

void TriggerEx::DropEffect() {
    ISfxBase *effect = GetEffect();
    if (!effect) return;
    DetachEffect();
    effect->Shutdown();
    SfxCache::Instance().Put(effect, effectLevel_);
}

ISfxBase *TriggerEx::GetEffect() {
    if (effect_ && effect_->GetSpaceNode()->GetParent() != effectParent_) DetachEffect();
    return effect_;
}

void TriggerEx::DetachEffect() { std::exchange(effect_, nullptr)->GetSpaceNode()->RemoveListener(this); }

} // namespace kivo::world
