/*
 * Acts on a ragdoll on request: pins tie its bones to points in the world, impulses and velocities
 * throw its bodies about, and a recorder replays earlier poses. Explosions and the recorder are
 * handed to the scene as commands that keep a plain pointer to the ragdoll, whereas pins and
 * velocities are changed right in the call. Callers know a pin by its index in `pins_`, so the
 * order of that list matters to them. Explosions and the search for a way out of walls both test
 * contacts with a probe that is never added to the world.
 */
#include "engine/collision/objects/ColObject.h"
#include "engine/collision/ragdoll/Ragdoll.h"
#include "engine/utils/Random.h"

#include <BulletCollision/CollisionDispatch/btCollisionObjectWrapper.h>
#include <BulletCollision/CollisionShapes/btBoxShape.h>
#include <BulletCollision/CollisionShapes/btSphereShape.h>
#include <BulletDynamics/ConstraintSolver/btGeneric6DofConstraint.h>

namespace kivo::collision {

namespace {

// Parts heavier than 10000 (1 / 1e-4) count as immovable, just like static ones, whose inverse
// mass is 0.
constexpr float kMinInverseMass = 1e-4f;
constexpr float kShareOfLooseBodies = 0.7f;
constexpr float kDrawSizePerGravity = 0.2f / 9.8f;
constexpr float kStuckProbeGrowth = 1.2f;
constexpr int kStuckPasses = 3;
constexpr float kMaxPull = 3;              // meters per frame
constexpr float kMaxPullPerGravity = 0.3f; // for games with smaller units, such as centimeters

utils::Random g_random;

// A shape outside of the world, for contact tests against bodies.
struct Probe : btCollisionObject {
    // Keeps only a pointer to the shape, so the shape has to outlive the probe.
    Probe(btCollisionShape &shape, const Vector3 &position) {
        setCollisionShape(&shape);
        getWorldTransform().setOrigin(ToPhysics(position));
    }
};

// Calls `onPoint` for each contact point. `isProbeFirst` tells whether the probe is the first body of the point.
template <class OnPoint>
struct ProbeCallback : btCollisionWorld::ContactResultCallback {
    ProbeCallback(const Probe &ownProbe, OnPoint ownOnPoint) : probe(ownProbe), onPoint(ownOnPoint) {}

    btScalar addSingleResult(btManifoldPoint &point, const btCollisionObjectWrapper *first, int, int,
                             const btCollisionObjectWrapper *second, int, int) override {
        // Bullet may report the two bodies in either order, so the probe is recognized by its
        // address. That is why `probe` is a reference: a copy would never match.
        const bool isProbeFirst = first->getCollisionObject() == &probe;
        onPoint(point, isProbeFirst, *(isProbeFirst ? second : first)->getCollisionObject());
        return 0;
    }

    const Probe &probe;
    OnPoint onPoint;
};

} // namespace

// --- Pins

int Ragdoll::AddBoneConstraint(int bone, const Matrix &transform, const Vector3 &angularLower,
                               const Vector3 &angularUpper) {
    const auto found = std::ranges::find(WaitForParts(), bone, &RagdollPart::GetBone);
    if (!IsSimulated() || found == parts_.end() || !AreWithinLimits(transform, angularLower, angularUpper)) return -1;
    RagdollPart &part = **found;
    btTransform frame = ToPhysics(transform);
    // The position is given in the bone's own units, but a body has no scale. On a bone of scale
    // 2, a pin at 0.5 belongs 1.0 away from the bone's origin.
    frame.getOrigin() *= Unconverted(part.GetFrameScale());
    // Converts the frame from the space of the bone to that of the body. With this constructor,
    // Bullet ties the part, as body B, to a fixed static body A and sets A's frame to where the
    // pin is now, so the new pin does not pull at first.
    auto pin = std::make_unique<btGeneric6DofConstraint>(part, part.GetOffset().inverseTimes(frame), true);
    pin->setLinearLowerLimit({0, 0, 0});
    pin->setLinearUpperLimit({0, 0, 0});
    pin->setAngularLowerLimit(Unconverted(angularLower));
    pin->setAngularUpperLimit(Unconverted(angularUpper));
    const btVector3 gravity = GetWorld().getGravity().absolute();
    // Gravity of 9.8 gives a size of 0.2, and 980, for a world in centimeters, gives 20.
    pin->setDbgDrawSize(gravity[gravity.maxAxis()] * kDrawSizePerGravity);
    // With false, Bullet does not add the pin to the part's constraint references. The counts of
    // references in ApplyImpulse and ExplodeSync therefore cover joints but not pins.
    GetWorld().addConstraint(pin.get(), false);
    pins_.push_back(std::move(pin));
    return int(pins_.size()) - 1;
}

int Ragdoll::AddBoneConstraint(int bone, const Vector3 &position) {
    // Half a turn in both directions covers every angle, so such a pin holds the position and
    // leaves the rotation free.
    constexpr Vector3 kHalfTurns = {SIMD_PI, SIMD_PI, SIMD_PI};
    Matrix matrix;
    matrix.MakeTranslation(position.x, position.y, position.z);
    return AddBoneConstraint(bone, matrix, -kHalfTurns, kHalfTurns);
}

bool Ragdoll::RemoveBoneConstraint(int index) {
    // A negative index, such as the -1 of a failed AddBoneConstraint, becomes a huge number here
    // and is rejected as well.
    if (size_t(index) >= pins_.size()) return false;
    GetColSystem().WaitForStep();
    // The world holds a plain pointer to the pin, so it must let go before the erase destroys it.
    // The erase also moves each later pin down by one index.
    GetWorld().removeConstraint(pins_[size_t(index)].get());
    pins_.erase(pins_.begin() + index);
    for (const auto &part : parts_) part->Wake(); // it may have hung there at rest
    return false;
}

// Usually, a pin pulls the ragdoll. If the pin is teleported, the whole ragdoll moves along and loses its speed. A pull
// over a long distance would tear it apart and fling it through the scene.
void Ragdoll::FollowPin(const btVector3 &step) {
    // With gravity of 9.8 the limit is 3, since 0.3 * 9.8 is only 2.94. With 980 it is 294.
    if (step.length() <= std::max(kMaxPull, kMaxPullPerGravity * GetWorld().getGravity().length())) return;
    if (hasStaticPart_ || pins_.size() > 1) return; // something else holds it where it is
    for (const auto &part : parts_) {
        part->setLinearVelocity({0, 0, 0});
        part->setAngularVelocity({0, 0, 0});
        const btTransform &pose = part->getWorldTransform();
        // All parts move by the same step and keep their rotation, so the joints between them stay
        // as they were.
        part->Place(btTransform(pose.getBasis(), pose.getOrigin() + step));
    }
}

bool Ragdoll::SetBoneConstraintTarget(int index, const Matrix &target) {
    if (size_t(index) >= pins_.size()) return false;
    // A target out of range is ignored. The result only tells whether the pin exists.
    if (!IsWithinLimits(target)) return true;
    GetColSystem().WaitForStep();
    const btTransform wanted = ToPhysics(target);
    // Body A is Bullet's fixed body at the origin, so its frame is the pin's target in world
    // space, and writing to this reference moves the pin.
    btTransform &frame = pins_[size_t(index)]->getFrameOffsetA();
    // Needs the old target, so it has to run before the exchange below overwrites it.
    FollowPin(wanted.getOrigin() - frame.getOrigin());
    // If a carried ragdoll fell asleep while its carrier paused, it has to wake up when the carrier goes on.
    if (!(std::exchange(frame, wanted) == wanted))
        for (const auto &part : parts_) part->Wake();
    return true;
}

// --- Velocities

void Ragdoll::ScaleLinearVelocity(const Vector3 &factors) {
    for (const auto &part : WaitForParts())
        if (const btVector3 scaled = part->getLinearVelocity() * Unconverted(factors); IsWithinLimits(scaled))
            part->setLinearVelocity(scaled);
}

void Ragdoll::ApplyLinearVelocity(const Vector3 &velocity) {
    if (!scene_ || !IsWithinLimits(velocity)) return;
    for (const auto &part : WaitForParts()) {
        // Each part draws its own speed, so the ragdoll tumbles instead of flying as one piece.
        // For a velocity of length 4, the speeds lie between 1 and 10. They replace the old
        // velocity and are not added to it.
        const float length = velocity.Length(), speed = g_random.NextFloat(0.25f * length, 2.5f * length);
        const float z = g_random.NextFloat(1, 10), y = g_random.NextFloat(1, 10), x = g_random.NextFloat(1, 10);
        // Comes after the draws, so static parts use up random numbers too and the sequence does
        // not depend on which parts are static.
        if (part->isStaticObject()) continue;
        part->setLinearVelocity(ToPhysics(velocity.Normalized() * speed));
        part->setAngularVelocity({x, y, z});
        part->Wake();
    }
}

void Ragdoll::ApplyImpulse(const Vector3 &impulse) {
    if (!IsWithinLimits(impulse)) return;
    for (const auto &part : WaitForParts()) part->Wake();
    if (std::ranges::none_of(parts_, [](const auto &part) { return part->getInvMass() >= kMinInverseMass; })) return;

    // The part with the most joints, usually in the middle of the body, takes the whole impulse.
    // If several have equally many, the first one is taken.
    RagdollPart &root = **std::ranges::max_element(parts_, {}, &RagdollPart::getNumConstraintRefs);
    root.applyCentralImpulse(ToPhysics(impulse));
    // Hands on the root's velocity after the impulse. If an impulse of 50 hits a resting root of
    // mass 10, the root gets a speed of 5, its direct neighbors gain 5, and parts without joints
    // gain 3.5. Parts further along the chain are only dragged along by their joints.
    const auto pass = [&root](btRigidBody &body, float share) {
        if (&body != &root && !body.isStaticObject())
            body.setLinearVelocity(body.getLinearVelocity() + root.getLinearVelocity() * share);
    };
    for (int i = 0; i < root.getNumConstraintRefs(); ++i) {
        pass(root.getConstraintRef(i)->getRigidBodyA(), 1);
        pass(root.getConstraintRef(i)->getRigidBodyB(), 1);
    }
    for (const auto &part : parts_)
        if (part->getNumConstraintRefs() == 0) pass(*part, kShareOfLooseBodies);
}

void Ragdoll::SetGravityScale(float scale) {
    if (!IsWithinLimits(scale)) return;
    GetColSystem().WaitForStep();
    // Has to be set before TakeGravity, which reads it. Outside a simulation, the value is just
    // kept.
    gravityScale_ = scale;
    if (!IsSimulated()) return;
    for (const auto &part : parts_) {
        part->TakeGravity(GetWorld().getGravity());
        part->Wake();
    }
}

void Ragdoll::SetDamping(float linear, float angular) {
    if (!AreWithinLimits(linear, angular)) return;
    for (const auto &part : WaitForParts()) part->setDamping(linear, angular);
}

// Uses the bones, so that the result is also correct while they are animated.
Vector3 Ragdoll::GetCenterOfMass() const {
    // Averages the centers of the bodies, weighted by mass. Masses of 10 and 30 at x = 0 and x = 4
    // give (0 + 120) / 40 = 3. Immovable parts are left out, which also avoids a division by zero.
    btVector3 moment(0, 0, 0);
    float mass = 0;
    for (const auto &part : WaitForParts()) {
        if (part->getInvMass() < kMinInverseMass) continue;
        moment += ToPhysics(GetModelFrame(*part)) * part->GetOffset().getOrigin() / part->getInvMass();
        mass += 1 / part->getInvMass();
    }
    if (mass > 0) return ToWorld(moment / mass);
    return model_.GetSpaceNode() ? model_.GetSpaceNode()->GetWorldPosition() : Vector3{};
}

// --- Explosion

void Ragdoll::Explode(const Vector3 &center, float radius, float impulse) {
    if (scene_ && !parts_.empty() && AreWithinLimits(center, radius, impulse))
        scene_->GetCommands().Add(ExplodeRagdollCommand{this, {center, radius, impulse}});
}

void Ragdoll::ExplodeSync(const Vector3 &center, float radius, float impulse) {
    btSphereShape sphere(std::max(radius, 0.f));
    Probe probe(sphere, center);
    for (const auto &part : parts_) {
        // Runs once for each contact point, so a part that touches the sphere at several points
        // can be pushed several times.
        ProbeCallback push(probe, [&](const btManifoldPoint &point, bool isProbeFirst, const btCollisionObject &) {
            WakeIfSleeping(*part);
            const btVector3 &offset = isProbeFirst ? point.m_localPointB : point.m_localPointA;
            btVector3 direction = offset + part->getWorldTransform().getOrigin() - ToPhysics(center);
            const float distance = direction.length();
            if (!(distance > math3d::kTolerance && distance < radius)) return;
            direction /= distance;
            // Jointed parts are lifted and never pushed down: a y of 0.2 becomes 0.7, and -0.8
            // becomes 0.
            if (part->getNumConstraintRefs() > 0) direction.setY(std::max(direction.y() + kLift, 0.f));
            // A jointed part straight below the center has no direction left after the lift and
            // gets no push. For the others, the vector is normalized again, so the impulse is
            // equally strong at any distance within the radius.
            if (direction.length2() >= kNoDirection) part->applyImpulse(direction.normalized() * impulse, offset);
        });
        GetWorld().contactPairTest(&probe, part.get(), push);
    }
    hasJustExploded_ = true;
}

// --- Moving out of walls

// Whether the part is connected to a pin or to a static body. Bullet's list of a body's constraints lacks the pins, so
// search the ragdoll's own lists.
bool Ragdoll::IsHeldFast(const RagdollPart &part) const {
    // One test serves both lists, because the other body of a pin is Bullet's fixed body, which is
    // static too.
    const auto holds = [&](const auto &constraint) {
        const btRigidBody &a = constraint->getRigidBodyA(), &b = constraint->getRigidBodyB();
        return (&a == &part && b.isStaticObject()) || (&b == &part && a.isStaticObject());
    };
    return !part.isStaticObject() && (std::ranges::any_of(joints_, holds) || std::ranges::any_of(pins_, holds));
}

// Bodies that are held fast cannot move out of a wall by themselves. They are moved as far as the ragdoll's bounding
// box has to move to be free.
void Ragdoll::CheckStucking() {
    // The contact test below finds its candidates by their bounding boxes, so these have to match
    // the current poses first.
    for (const auto &part : parts_) GetWorld().updateSingleAabb(part.get());
    const auto isHeldFast = [this](const auto &part) { return IsHeldFast(*part); };
    if (joints_.empty() || std::ranges::none_of(parts_, isHeldFast)) return;

    UpdateBounds();
    btBoxShape box(Unconverted(bounds_.half * kStuckProbeGrowth));
    Probe probe(box, bounds_.GetCenter());
    btVector3 moved(0, 0, 0);
    // Each pass only resolves the deepest contact, and the push may lead into another wall, so the
    // probe is tested again from its new place.
    for (int pass = 0; pass < kStuckPasses; ++pass) {
        float deepest = 0;
        btVector3 push(0, 0, 0);
        ProbeCallback stucking(
            probe, [&](const btManifoldPoint &point, bool isProbeFirst, const btCollisionObject &other) {
                const RagdollPart *part = RagdollPart::Of(other);
                const ColObject *object = ColObject::Of(other);
                const bool isOwn = part ? &part->GetRagdoll() == this : object && object->IsCarriedBy(model_);
                if (isOwn || !(point.getDistance() < deepest)) return;
                deepest = point.getDistance();
                // The normal points from the second body to the first and `deepest` is negative,
                // so the sign is chosen to push the probe out of the other body. At a distance of
                // -0.1, it moves by 0.1.
                push = point.m_normalWorldOnB * (isProbeFirst ? -deepest : deepest);
            });
        GetWorld().contactTest(&probe, stucking);
        if (deepest == 0 || !IsWithinLimits(push)) break;
        probe.getWorldTransform().getOrigin() += push;
        moved += push;
    }
    for (const auto &part : parts_) {
        // The other parts are left where they are, and their joints pull them after the moved
        // ones.
        if (!isHeldFast(part)) continue;
        part->Place(btTransform(part->getWorldTransform().getBasis(), part->getWorldTransform().getOrigin() + moved));
        GetWorld().updateSingleAabb(part.get());
    }
}

// --- Recorder

void Ragdoll::QueueRecorder() {
    // The flag keeps a second command from being added while one is pending. Without a scene it
    // stays false, so a later call can still queue one.
    if (scene_ && !std::exchange(isRecorderQueued_, true)) scene_->GetCommands().Add(RecorderCommand{this});
}

void Ragdoll::StartRecord(float seconds) {
    if (!IsWithinLimits(seconds)) return;
    GetColSystem().WaitForStep();
    NeedColScene();
    recorder_.StartRecord(seconds);
    QueueRecorder();
}

void Ragdoll::Rewind() {
    GetColSystem().WaitForStep();
    recorder_.Rewind();
    QueueRecorder();
}

void Ragdoll::StopRecorder() {
    GetColSystem().WaitForStep();
    // The queued command is not removed. Its next run finds the recorder idle, and RunRecorder
    // then clears the flag.
    recorder_.Stop();
}

bool Ragdoll::RunRecorder(float seconds) {
    // The recorder returns true when it is done, but this method returns true as long as it has to
    // run again.
    isRecorderQueued_ = !recorder_.Run(parts_, seconds, IsSimulated());
    return !isRecorderQueued_;
}

} // namespace kivo::collision
