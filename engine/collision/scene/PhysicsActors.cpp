#include "engine/collision/scene/PhysicsActors.h"

#include "engine/collision/ragdoll/Ragdoll.h"
#include "engine/collision/vehicle/BulletVehicle.h"

namespace kivo::collision {

void PhysicsActors::RemoveAll() {
    while (!all_.empty()) all_.back()->LeaveSceneCol();
}

void PhysicsActors::BeforeCommands() {
    for (Ragdoll *ragdoll : ragdolls_) ragdoll->BeforeCommands();
}

void PhysicsActors::AfterSubstep(btDispatcher &dispatcher) {
    if (!ragdolls_.empty()) impacts_.Gather(dispatcher);
}

void PhysicsActors::AfterSimulation() {
    for (Ragdoll *ragdoll : ragdolls_) ragdoll->UpdateBounds();
}

void PhysicsActors::FinishStep() {
    for (size_t i = 0; i < ragdolls_.size(); ++i) ragdolls_[i]->PostStepUpdate();
    for (size_t i = 0; i < vehicles_.size(); ++i) vehicles_[i]->PostStepUpdate();
    impacts_.Play();
}

} // namespace kivo::collision
