#pragma once

#include "engine/collision/ragdoll/ImpactSounds.h"

#include <vector>

class btDispatcher;

namespace kivo::collision {

class BulletVehicle;
class Ragdoll;

// A ragdoll or a vehicle that knows a scene, simulated or not.
class IGuest {
public:
    // It takes its bodies out and leaves the list.
    virtual void LeaveSceneCol() = 0;
    // Its bodies have been moved.
    virtual void MoveWithScene(const math3d::Vector3 &offset) = 0;

protected:
    ~IGuest() = default;
};

// Those of one scene, and what an update does for them beside the simulation.
class Guests {
public:
    void Add(IGuest &guest) { all_.push_back(&guest); }
    void Remove(IGuest &guest) { std::erase(all_, &guest); }
    void Dismiss();
    void MoveWithScene(const math3d::Vector3 &offset) {
        for (IGuest *guest : all_) guest->MoveWithScene(offset);
    }
    // Those that are simulated.
    void Add(Ragdoll &ragdoll) { ragdolls_.push_back(&ragdoll); }
    void Remove(Ragdoll &ragdoll) { std::erase(ragdolls_, &ragdoll); }
    void Add(BulletVehicle &vehicle) { vehicles_.push_back(&vehicle); }
    void Remove(BulletVehicle &vehicle) { std::erase(vehicles_, &vehicle); }

    // --- The step's, in this order. Hot

    void BeforeCommands();
    void AfterSubstep(btDispatcher &dispatcher);
    void AfterSimulation();
    // Then, on the main thread: moves nodes and bones, and plays sounds.
    void FinishStep();

private:
    std::vector<IGuest *> all_;
    std::vector<Ragdoll *> ragdolls_;
    std::vector<BulletVehicle *> vehicles_;
    ImpactSounds impacts_;
};

} // namespace kivo::collision
