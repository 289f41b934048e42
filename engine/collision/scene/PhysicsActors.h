#pragma once

#include "engine/collision/ragdoll/ImpactSounds.h"

#include <vector>

class btDispatcher;

namespace kivo::collision {

class BulletVehicle;
class Ragdoll;

// A ragdoll or a vehicle that is bound to a scene, whether it is simulated or not.
class IPhysicsActor {
public:
    // Must remove its bodies from the scene, and itself from the list.
    virtual void LeaveSceneCol() = 0;
    // Called when its bodies have been moved.
    virtual void MoveWithScene(const math3d::Vector3 &offset) = 0;

protected:
    ~IPhysicsActor() = default;
};

// The guests of one scene, and the work that an update does for them in addition to the simulation.
class PhysicsActors {
public:
    void Add(IPhysicsActor &actor) { all_.push_back(&actor); }
    void Remove(IPhysicsActor &actor) { std::erase(all_, &actor); }
    void RemoveAll();
    void MoveWithScene(const math3d::Vector3 &offset) {
        for (IPhysicsActor *actor : all_) actor->MoveWithScene(offset);
    }
    // Actors that are simulated.
    void Add(Ragdoll &ragdoll) { ragdolls_.push_back(&ragdoll); }
    void Remove(Ragdoll &ragdoll) { std::erase(ragdolls_, &ragdoll); }
    void Add(BulletVehicle &vehicle) { vehicles_.push_back(&vehicle); }
    void Remove(BulletVehicle &vehicle) { std::erase(vehicles_, &vehicle); }

    // --- Called by the physics step, in this order (hot path)

    void BeforeCommands();
    void AfterSubstep(btDispatcher &dispatcher);
    void AfterSimulation();
    // Called after the step, on the main thread. Moves nodes and bones, and plays sounds.
    void FinishStep();

private:
    std::vector<IPhysicsActor *> all_;
    std::vector<Ragdoll *> ragdolls_;
    std::vector<BulletVehicle *> vehicles_;
    ImpactSounds impacts_;
};

} // namespace kivo::collision
