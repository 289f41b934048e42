#pragma once

#include "engine/collision/contacts/MeshContacts.h"

#include <btBulletDynamicsCommon.h>

#include <vector>

namespace kivo::collision {

class ColObject;

// The components of a world. They are in a base class because btDiscreteDynamicsWorld needs them in its constructor.
struct PhysicsWorldParts {
    // Lets ragdolls and vehicles pass through objects that follow their model.
    struct Dispatcher final : btCollisionDispatcher {
        using btCollisionDispatcher::btCollisionDispatcher;
        bool needsCollision(const btCollisionObject *a, const btCollisionObject *b) override;
    };
    // Filters by group and mask, and lets ragdolls pass through each other. A pair that passes and touches also sleeps
    // and wakes together.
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

// Bodies at rest fall asleep, and Bullet only wakes them if a moving body touches them. This world wakes them whenever
// their surroundings change: they fall if what they lay on is removed, and make way for a body that is placed among
// them.
class PhysicsWorld final : private PhysicsWorldParts, public btDiscreteDynamicsWorld {
public:
    explicit PhysicsWorld(btCollisionConfiguration &configuration);

    // Wakes the body, and all whose bounding boxes touch its own. Call before and after its position or shape is set.
    void WakeAround(btRigidBody &body);
    // Call after the position of a body has been set. Queries then find it there, and the bodies that it touches wake
    // up.
    void OnPlaced(btRigidBody &body);
    // Wakes no bodies, because their surroundings move with them.
    void MoveAll(const btVector3 &offset);
    // How many seconds bodies are extrapolated beyond their last substep.
    btScalar GetTimeSinceSubstep() const { return m_localTime; }
    // Call before queries. Extends the bounding boxes to where the bodies are shown.
    void ExtendBoundsToShownPoses();

    int stepSimulation(btScalar seconds, int maxSubsteps, btScalar substep) override;
    using btDiscreteDynamicsWorld::addRigidBody;
    void addRigidBody(btRigidBody *body) override;
    void removeRigidBody(btRigidBody *body) override;
    void setGravity(const btVector3 &gravity) override;

private:
    void saveKinematicState(btScalar seconds) override;
    void internalSingleStepSimulation(btScalar seconds) override;
    void integrateTransforms(btScalar seconds) override;
    void synchronizeMotionStates() override;
    void PreventTunneling(btRigidBody &body, const btVector3 &from);
    bool MayTouch(const btRigidBody &body, btBroadphaseProxy &other);
    btScalar GetFreeFraction(const btRigidBody &body, const btVector3 &motion, btScalar depth);
    void updateActivationState(btScalar seconds) override;
    // Visits the bodies of ragdolls.
    void ForEachPart(auto visit);

    std::vector<btVector3> places_; // a member only to reuse its memory
    unsigned substeps_ = 0;
    btScalar kinematicTime_ = 0; // seconds since the last substep, in which kinematic bodies moved
    // Seconds of substeps that replay this movement, and how many are left.
    btScalar kinematicDuration_ = 0, kinematicTimeLeft_ = 0;
    std::vector<ColObject *> movingKinematics_; // kinematic bodies that move; only during a step
    bool areBoundsExtended_ = true;
};

} // namespace kivo::collision
