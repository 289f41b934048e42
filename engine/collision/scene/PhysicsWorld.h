#pragma once

#include "engine/collision/contacts/MeshContacts.h"

#include <btBulletDynamicsCommon.h>

#include <vector>

namespace kivo::collision {

class ColObject;

// What a world stands on.
struct PhysicsWorldParts {
    // Ragdolls and vehicles pass through what their own model carries.
    struct Dispatcher final : btCollisionDispatcher {
        using btCollisionDispatcher::btCollisionDispatcher;
        bool needsCollision(const btCollisionObject *a, const btCollisionObject *b) override;
    };
    // By group and mask, and ragdolls pass through each other. A pair that meets also sleeps and wakes together.
    struct PairFilter final : btOverlapFilterCallback {
        bool needBroadphaseCollision(btBroadphaseProxy *a, btBroadphaseProxy *b) const override;
    };

    explicit PhysicsWorldParts(btCollisionConfiguration &configuration) : dispatcher(&configuration) {
        pairCache.setOverlapFilterCallback(&pairFilter);
    }

    Dispatcher dispatcher;
    MeshContacts meshContacts{dispatcher};
    PairFilter pairFilter;
    btHashedOverlappingPairCache pairCache;
    btDbvtBroadphase broadphase{&pairCache};
    btSequentialImpulseConstraintSolver solver;
};

// Bodies at rest sleep, and Bullet wakes them only for one that moves by its own speed. This world does so whenever
// their surroundings change: they fall when what they lay on has gone, and give way to what has come.
class PhysicsWorld final : private PhysicsWorldParts, public btDiscreteDynamicsWorld {
public:
    explicit PhysicsWorld(btCollisionConfiguration &configuration);

    // The body, and all whose boxes meet its own. To be called before and after it is placed or given another shape.
    void WakeAround(btRigidBody &body);
    // Queries find it there at once, and those that touch it wake.
    void OnPlaced(btRigidBody &body);
    // Wakes nobody, for their surroundings come along.
    void MoveAll(const btVector3 &offset);
    // By how many seconds bodies are shown further on than their last substep has left them.
    btScalar GetTimeSinceSubstep() const { return m_localTime; }
    // Before queries: the boxes reach to where bodies are shown.
    void ReachShownPlaces();

    int stepSimulation(btScalar seconds, int mostSubsteps, btScalar substep) override;
    using btDiscreteDynamicsWorld::addRigidBody;
    void addRigidBody(btRigidBody *body) override;
    void removeRigidBody(btRigidBody *body) override;
    void setGravity(const btVector3 &gravity) override;

private:
    void saveKinematicState(btScalar seconds) override;
    void internalSingleStepSimulation(btScalar seconds) override;
    void integrateTransforms(btScalar seconds) override;
    void synchronizeMotionStates() override;
    void HoldBack(btRigidBody &body, const btVector3 &from);
    bool MayTouch(const btRigidBody &body, btBroadphaseProxy &other);
    btScalar GetFreeShare(const btRigidBody &body, const btVector3 &way, btScalar depth);
    void updateActivationState(btScalar seconds) override;
    // Of ragdolls.
    void ForEachPart(auto visit);

    std::vector<btVector3> places_; // only for its room
    unsigned substeps_ = 0;
    btScalar journeyTime_ = 0;               // seconds since the last substep, in which kinematic bodies have moved
    btScalar journey_ = 0, journeyLeft_ = 0; // seconds of the substeps in which they come along
    std::vector<ColObject *> travellers_;    // only while it steps
    bool areShownPlacesReached_ = true;
};

} // namespace kivo::collision
