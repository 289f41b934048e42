#include "engine/world/scene/OpenModels.h"

#include "engine/collision/IRagdoll.h"
#include "engine/math3d/AABB.h"
#include "engine/world/anim/Animator.h"
#include "engine/world/model/ModelSkeletal.h"

namespace kivo::world {

namespace {

AnimIndex FindOpening(const ModelSkeletal *character) {
    return character ? character->GetAnimPlayer().GetRig().FindAnim("open") : kNoAnim;
}

void Open(Model &model) {
    ModelSkeletal *character = ModelSkeletal::Of(&model);
    const AnimIndex opening = FindOpening(character);
    if (ISpaceObject::IPhysicsListener *physics = model.GetPhysicsListener()) {
        model.SetPhysicsEnable(true);
        // If there is an animation "open", the sound is left to that, although it does not play here.
        if (opening == kNoAnim) physics->PlayActiveSound();
    } else if (opening != kNoAnim) {
        character->PlayAnimation(opening);
    }
}

// If the physics has already been disabled, the model has got up again, and is not affected. A ragdoll that is still
// active disappears until it plays an animation, or until its physics is enabled again.
void Close(Model &model) {
    if (model.GetPhysicsListener() && !model.IsPhysicsEnable()) return;
    ModelSkeletal *character = ModelSkeletal::Of(&model);
    if (character && character->GetAnimPlayer().IsAnimationTreeActive())
        character->GetAnimPlayer().DeactivateAnimationTree();
    model.SetPhysicsEnable(false);
    if (auto *ragdoll = collision::IRagdoll::Of(model)) ragdoll->ClearBoneMatrices();
    const AnimIndex opening = FindOpening(character);
    if (opening != kNoAnim && character->GetAnimPlayer().GetCurrentAnim() == opening) character->StopAnimation();
}

} // namespace

void OpenModels::SetListed(Model &model, bool isListed) {
    const auto found = std::ranges::find(entries_, &model, &Entry::model);
    if (isListed && found == entries_.end()) entries_.push_back({&model});
    if (!isListed && found != entries_.end()) entries_.erase(found);
}

void OpenModels::Trigger(const AABB &box, double now) {
    const auto isHit = [&](const Entry &entry) {
        return entry.state == State::Waiting &&
               entry.model->GetSpaceNode()->GetBounding(BoundsSpace::World).Intersects(box);
    };
    // Opening a model may remove others from the list.
    for (auto entry = entries_.begin(); (entry = std::ranges::find_if(entries_, isHit)) != entries_.end();) {
        entry->state = State::Open;
        entry->time = now;
        Open(*entry->model);
    }
}

void OpenModels::CloseDue(double now) {
    const auto due = std::ranges::find_if(
        entries_, [&](const Entry &entry) { return entry.state == State::Open && now - entry.time > kOpenTime; });
    if (due == entries_.end()) return;
    due->state = State::Closed;
    Close(*due->model);
}

} // namespace kivo::world
