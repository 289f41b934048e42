#include "engine/collision/objects/ColObject.h"

#include "engine/collision/ColSystem.h"
#include "engine/collision/objects/FastBodies.h"
#include "engine/collision/scene/SceneCol.h"

namespace kivo::collision {

namespace {

constexpr float kFriction = 0.5f;
constexpr int kHeld = btCollisionObject::CF_STATIC_OBJECT | btCollisionObject::CF_KINEMATIC_OBJECT;
constexpr float kMaxPause = 0.25f;    // seconds; after a longer pause, a new movement begins
constexpr float kMaxAcceleration = 4; // largest ratio between two successive speeds of a movement

std::atomic<int> g_liveCount = 0;
std::atomic<uint16_t> g_nextSerial = 0;

} // namespace

ColUserData::ColUserData(ColKind ownKind, const world::ISpaceObject *ownModel)
    : kind(ownKind), mask(GetColSystem().GetDefaults().mask), group(GetColSystem().GetDefaults().group),
      serial(g_nextSerial++), model(ownModel) {}

int ColObject::GetLiveCount() { return g_liveCount; }

ColObject::ColObject(ColKind kind, float friction) : btRigidBody(0, nullptr, nullptr), userData_(kind) {
    setFriction(friction);
    setCollisionFlags(CF_STATIC_OBJECT);
    setUserPointer(&userData_);
    setMotionState(&state_);
    ++g_liveCount;
}

ColObject::ColObject(std::unique_ptr<btConvexShape> shape) : ColObject(ColKind::Object, kFriction) {
    convexShape_ = std::move(shape);
    setCollisionShape(convexShape_.get());
    EnableContinuousCollision(*this, *convexShape_);
}

ColObject::~ColObject() { --g_liveCount; }

void ColObject::Release() {
    if (--references_ == 0) delete this;
}

// --- Scene

ISceneCol *ColObject::GetSceneCol() const { return scene_; }

void ColObject::OnAddToScene(SceneCol &scene) {
    scene_ = &scene;
    link_.SetRetained(true);
}

_object *ColObject::OnRemoveFromScene() {
    scene_ = nullptr;
    hasOwnMask_ = hasOwnGroup_ = false;
    return link_.Unretain();
}

void ColObject::WaitForStep() const {
    if (scene_) GetColSystem().WaitForStep();
}

void ColObject::ForceUpdate() {
    WaitForStep();
    if (scene_) scene_->GetDynamicsWorld().updateSingleAabb(this);
}

// --- Position

void ColObject::SetPosition(const Vector3 &position) {
    if (!IsWithinLimits(position)) return;
    WaitForStep();
    Place(btTransform(getWorldTransform().getBasis(), ToPhysics(position)));
}

void ColObject::SetRotation(const Matrix3 &rotation) {
    if (!IsWithinLimits(rotation)) return;
    WaitForStep();
    Place(btTransform(ToPhysics(rotation), getWorldTransform().getOrigin()));
}

// Models call this in every frame for the objects that are bound to them, whether these have moved or not.
void ColObject::Place(const btTransform &pose) {
    state_.pose = pose; // Bullet also reads the pose of kinematic bodies here
    if (pose == getWorldTransform()) return;
    WakeAround();
    setWorldTransform(pose);
    updateInertiaTensor();
    // A kinematic body in a scene keeps its old pose here, because its velocity is computed from it.
    if (!scene_ || !isKinematicObject()) setInterpolationWorldTransform(pose);
    if (scene_) return scene_->GetDynamicsWorld().OnPlaced(*this);
    setLinearVelocity({0, 0, 0});
    setAngularVelocity({0, 0, 0});
}

void ColObject::Reshape(btCollisionShape &shape) {
    ChangeCollision([&] { setCollisionShape(&shape); });
}

// Applies a change that affects what the body collides with. Bullet only checks that when two bounding boxes begin to
// overlap, and keeps the contacts until they separate.
void ColObject::ChangeCollision(auto change) {
    WaitForStep();
    WakeAround();
    change();
    if (scene_) scene_->GetDynamicsWorld().refreshBroadphaseProxy(this);
    WakeAround();
}

void ColObject::WakeAround() {
    if (scene_) scene_->GetDynamicsWorld().WakeAround(*this);
}

Vector3 ColObject::GetPosition() const {
    WaitForStep();
    return ToWorld(state_.pose.getOrigin());
}

Matrix3 ColObject::GetRotation() const {
    WaitForStep();
    return ToWorld(state_.pose.getBasis());
}

void ColObject::SetBoneMatrix(const Matrix &matrix) {
    if (IsWithinLimits(matrix)) boneMatrix_ = matrix;
}

void ColObject::SetCarriers(std::span<const world::ISpaceObject *const> models) {
    if (std::ranges::equal(models, carriers_)) return;
    WaitForStep();
    carriers_.assign(models.begin(), models.end());
    if (scene_) scene_->GetDynamicsWorld().refreshBroadphaseProxy(this); // removes its contacts with them
}

// --- Filters, mass and flags

void ColObject::SetMask(uint16_t mask) {
    WaitForStep();
    userData_.mask = mask;
    if (!scene_ || (std::exchange(hasOwnMask_, true) && getBroadphaseHandle()->m_collisionFilterMask == mask)) return;
    ChangeCollision([&] { getBroadphaseHandle()->m_collisionFilterMask = mask; });
}

void ColObject::SetGroup(uint16_t group) {
    WaitForStep();
    userData_.group = group;
    if (!scene_ || (std::exchange(hasOwnGroup_, true) && getBroadphaseHandle()->m_collisionFilterGroup == group))
        return;
    ChangeCollision([&] { getBroadphaseHandle()->m_collisionFilterGroup = group; });
}

void ColObject::SetMass(float mass) {
    if (!IsWithinLimits(mass) || mass < 0) return;
    WaitForStep();
    SetMassAndFlags(LimitMass(mass),
                    mass > 0 ? getCollisionFlags() & ~CF_STATIC_OBJECT : getCollisionFlags() | CF_STATIC_OBJECT);
}

void ColObject::SetFlags(int flags) {
    WaitForStep();
    SetMassAndFlags(mass_, flags);
}

// Bullet chooses the gravity and the filter of a body when it is added to the world. So a body that becomes static,
// kinematic, or neither is removed and added again.
void ColObject::SetMassAndFlags(float mass, int flags) {
    if (mass == mass_ && flags == getCollisionFlags()) return;
    PhysicsWorld *const world = scene_ ? &scene_->GetDynamicsWorld() : nullptr;
    const bool isAnother = (flags & kHeld) != (getCollisionFlags() & kHeld);
    if (world && isAnother) world->removeRigidBody(this);

    mass_ = mass;
    // A static or kinematic body with a mass would take up impulses without moving.
    const float movedMass = flags & kHeld ? 0 : mass;
    btVector3 inertia(0, 0, 0); // a mesh never turns
    if (convexShape_) convexShape_->calculateLocalInertia(movedMass, inertia);
    setMassProps(movedMass, inertia);
    setCollisionFlags(flags);
    updateInertiaTensor();
    if (isAnother) {
        // Bullet does not move a kinematic body that is asleep, and the bodies that it should push would stay asleep,
        // too.
        forceActivationState(isKinematicObject() ? DISABLE_DEACTIVATION : ACTIVE_TAG);
        state_.pose = getWorldTransform(); // the pose after its last substep
        setInterpolationWorldTransform(state_.pose);
        linearTracker_ = angularTracker_ = {};
        if (MovesByItself())
            SetVelocities(getLinearVelocity(), getAngularVelocity()); // the velocity of the hand that threw it
        else
            SetVelocities({0, 0, 0}, {0, 0, 0});
    }
    if (world && isAnother) {
        world->addRigidBody(this);
        if (std::exchange(hasOwnMask_, false)) SetMask(userData_.mask);
        if (std::exchange(hasOwnGroup_, false)) SetGroup(userData_.group);
    }
    WakeAround();
}

// --- Velocity

void ColObject::SetVelocities(const btVector3 &linear, const btVector3 &angular) {
    setLinearVelocity(linear);
    setAngularVelocity(angular);
    setInterpolationLinearVelocity(linear); // to extrapolate it until the next substep
    setInterpolationAngularVelocity(angular);
}

void ColObject::SetLinearVelocity(const Vector3 &velocity) {
    WaitForStep();
    if (!IsWithinLimits(velocity) || !MovesByItself()) return;
    SetVelocities(ToPhysics(velocity), getAngularVelocity());
    activate();
}

Vector3 ColObject::GetLinearVelocity() const {
    WaitForStep();
    return ToWorld(getLinearVelocity());
}

void ColObject::SetAngularVelocity(const Vector3 &velocity) {
    WaitForStep();
    if (!IsWithinLimits(velocity) || !MovesByItself()) return;
    SetVelocities(getLinearVelocity(), TurnToPhysics(velocity));
    activate();
}

Vector3 ColObject::GetAngularVelocity() const {
    WaitForStep();
    return TurnToWorld(getAngularVelocity());
}

// A movement continues if it roughly keeps its direction and speed. This also excludes two teleports in a row, as for a
// character that gets up elsewhere.
bool ColObject::MotionTracker::IsContinuous(const btVector3 &velocity, float seconds) {
    if (velocity.isZero()) {
        if ((pause_ += seconds) > kMaxPause) velocity_.setZero();
        return true;
    }
    pause_ = 0;
    const btVector3 last = std::exchange(velocity_, velocity);
    return velocity.dot(last) > 0 && velocity.length() <= kMaxAcceleration * last.length();
}

void ColObject::BeginMotion(float seconds) {
    start_ = getInterpolationWorldTransform();
    motionTime_ = seconds;
    saveKinematicState(seconds);
    btVector3 linear = getLinearVelocity(), angular = getAngularVelocity();
    if (start_.getBasis() == getWorldTransform().getBasis()) angular.setZero(); // rounding would give a slow rotation
    if (!linearTracker_.IsContinuous(linear, seconds)) linear.setZero();
    if (!angularTracker_.IsContinuous(angular, seconds)) angular.setZero();
    if (linear.isZero()) start_.setOrigin(getWorldTransform().getOrigin());
    if (angular.isZero()) start_.setBasis(getWorldTransform().getBasis());
    SetVelocities(linear, angular);
    // Bodies that touch an awake kinematic body never fall asleep, so put it to sleep while it stands still.
    forceActivationState(linear.isZero() && angular.isZero() ? ISLAND_SLEEPING : DISABLE_DEACTIVATION);
}

// Bullet's own integration of the rotation would remove the mirroring from a mirrored pose.
void ColObject::InterpolateMotion(float share) {
    if (share >= 1) return setWorldTransform(state_.pose);
    btTransform pose = start_;
    pose.getOrigin() += getLinearVelocity() * (motionTime_ * share);
    const btVector3 turn = getAngularVelocity() * (motionTime_ * share);
    if (const btScalar angle = turn.length(); angle > 0)
        pose.setBasis(btMatrix3x3(btQuaternion(turn / angle, angle)) * pose.getBasis());
    setWorldTransform(pose);
}

} // namespace kivo::collision
