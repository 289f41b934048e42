#include "engine/collision/objects/ColObject.h"

#include "engine/collision/ColSystem.h"
#include "engine/collision/objects/FastBodies.h"
#include "engine/collision/scene/SceneCol.h"

namespace kivo::collision {

namespace {

constexpr float kFriction = 0.5f;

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
    StopAtThinWalls(*this, *convexShape_);
}

ColObject::~ColObject() { --g_liveCount; }

void ColObject::Release() {
    if (--references_ == 0) delete this;
}

// --- Its scene

ISceneCol *ColObject::GetSceneCol() const { return scene_; }

void ColObject::OnAddToScene(SceneCol &scene) {
    scene_ = &scene;
    link_.SetRetained(true);
}

_object *ColObject::OnRemoveFromScene() {
    scene_ = nullptr;
    return link_.Unretain();
}

void ColObject::JoinStep() const {
    if (scene_) GetColSystem().JoinStep();
}

void ColObject::ForceUpdate() {
    JoinStep();
    if (scene_) scene_->GetDynamicsWorld().updateSingleAabb(this);
}

// --- Its place

void ColObject::SetPosition(const Vector3 &position) {
    if (!IsWithinLimits(position)) return;
    JoinStep();
    Place(btTransform(getWorldTransform().getBasis(), ToPhysics(position)));
}

void ColObject::SetRotation(const Matrix3 &rotation) {
    if (!IsWithinLimits(rotation)) return;
    JoinStep();
    Place(btTransform(ToPhysics(rotation), getWorldTransform().getOrigin()));
}

// Models place what is bound to them in every frame, whether it has moved or not.
void ColObject::Place(const btTransform &pose) {
    state_.pose = pose; // from which Bullet also takes a kinematic body's
    if (pose == getWorldTransform()) return;
    WakeAround();
    setWorldTransform(pose);
    updateInertiaTensor();
    // Only a kinematic body in a scene has travelled here: its speed follows from where it was.
    if (!scene_ || !isKinematicObject()) setInterpolationWorldTransform(pose);
    if (scene_) return scene_->GetDynamicsWorld().OnPlaced(*this);
    setLinearVelocity({0, 0, 0});
    setAngularVelocity({0, 0, 0});
}

void ColObject::Reshape(btCollisionShape &shape) {
    JoinStep();
    WakeAround();
    setCollisionShape(&shape);
    if (scene_) scene_->GetDynamicsWorld().refreshBroadphaseProxy(this); // it forgets the contacts with the old one
    WakeAround();
}

void ColObject::WakeAround() {
    if (scene_) scene_->GetDynamicsWorld().WakeAround(*this);
}

Vector3 ColObject::GetPosition() const {
    JoinStep();
    return ToWorld(state_.pose.getOrigin());
}

Matrix3 ColObject::GetRotation() const {
    JoinStep();
    return ToWorld(state_.pose.getBasis());
}

void ColObject::SetBoneMatrix(const Matrix &matrix) {
    if (IsWithinLimits(matrix)) boneMatrix_ = matrix;
}

void ColObject::SetCarriers(std::span<const world::ISpaceObject *const> models) {
    if (std::ranges::equal(models, carriers_)) return;
    JoinStep();
    carriers_.assign(models.begin(), models.end());
}

// --- What it is

void ColObject::SetMask(uint16_t mask) {
    JoinStep();
    userData_.mask = mask;
    if (btBroadphaseProxy *proxy = getBroadphaseHandle()) proxy->m_collisionFilterMask = mask;
}

void ColObject::SetGroup(uint16_t group) {
    JoinStep();
    userData_.group = group;
    if (btBroadphaseProxy *proxy = getBroadphaseHandle()) proxy->m_collisionFilterGroup = group;
}

void ColObject::SetMass(float mass) {
    if (!IsWithinLimits(mass) || mass < 0) return;
    JoinStep();
    mass = LimitMass(mass);
    btVector3 inertia(0, 0, 0); // a mesh never turns
    if (convexShape_) convexShape_->calculateLocalInertia(mass, inertia);
    setMassProps(mass, inertia);
    updateInertiaTensor();
    OnKindChanged();
}

void ColObject::SetFlags(int flags) {
    JoinStep();
    const bool wasKinematic = isKinematicObject();
    setCollisionFlags(flags);
    // Bullet moves none that has fallen asleep, and what it would push stays asleep with it.
    if (isKinematicObject() != wasKinematic) forceActivationState(wasKinematic ? ACTIVE_TAG : DISABLE_DEACTIVATION);
    OnKindChanged();
}

// A body that no longer moves by itself stands where its last substep has left it.
void ColObject::OnKindChanged() {
    if (isStaticOrKinematicObject()) state_.pose = getWorldTransform();
    WakeAround();
}

} // namespace kivo::collision
