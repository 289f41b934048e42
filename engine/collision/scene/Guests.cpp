#include "engine/collision/scene/Guests.h"

#include "engine/collision/ragdoll/Ragdoll.h"
#include "engine/collision/vehicle/BulletVehicle.h"

namespace kivo::collision {

void Guests::Dismiss() {
    while (!all_.empty()) all_.back()->LeaveSceneCol();
}

void Guests::BeforeCommands() {
    for (Ragdoll *ragdoll : ragdolls_) ragdoll->BeforeCommands();
}

void Guests::AfterSubstep(btDispatcher &dispatcher) {
    if (!ragdolls_.empty()) impacts_.Gather(dispatcher);
}

void Guests::AfterSimulation() {
    for (Ragdoll *ragdoll : ragdolls_) ragdoll->UpdateBounds();
}

void Guests::FinishStep() {
    for (size_t i = 0; i < ragdolls_.size(); ++i) ragdolls_[i]->PostStepUpdate();
    for (size_t i = 0; i < vehicles_.size(); ++i) vehicles_[i]->PostStepUpdate();
    impacts_.Play();
}

} // namespace kivo::collision
