#include "engine/physics2d/box/PhyObject2D.h"

#include "engine/physics2d/box/Limits.h"
#include "engine/physics2d/box/PhyJoint2D.h"
#include "engine/physics2d/box/PhyScene2D.h"
#include "engine/physics2d/box/PhySys2D.h"

#include <box2d/b2_contact.h>
#include <box2d/b2_joint.h>

#include <algorithm>
#include <utility>

namespace kivo::physics2d {

// How far a center of mass moves in a step. Up to kMaxStableMovement, the object is stable. If joints throw it further
// than kMinUnstableMovement for kStableSteps in a row, it will never come to rest.
constexpr float kMaxStableMovement = 2 * b2_maxTranslation, kMinUnstableMovement = 1000;

PhyObject2D::PhyObject2D(PhySys2D &system, uint32_t id, ShapePtr shape)
    : system_(system), id_(id), shape_(std::move(shape)) {
    bodyDef_.type = b2_dynamicBody;
    bodyDef_.userData.pointer = reinterpret_cast<uintptr_t>(this);
    fixtureDef_.friction = 0;
    fixtureDef_.restitution = 0.5f;
    fixtureDef_.userData.pointer = reinterpret_cast<uintptr_t>(this);
}

void PhyObject2D::Release() {
    if (std::exchange(isReleased_, true)) return;
    const auto held = shared_from_this();
    link_.Detach();
    ApplyPendingChanges();
}

void PhyObject2D::ApplyPendingChanges() {
    if (scene_ && scene_->IsStepping()) return scene_->ApplyChangesAfterStep(*this);
    if (!isReleased_) {
        const PendingChanges pending = std::exchange(pendingChanges_, {});
        const bool isReset = pending.place || (body_ && body_->GetType() != bodyDef_.type);
        SetBodyType(GetBodyType());
        if (isReset && pending.velocity) SetLinearVelocity(*pending.velocity);
        if (isReset && pending.spin) SetAngularVelocity(*pending.spin);
        if (pending.place) Place();
        if (pending.filter) UpdateFilter();
        SetSensor(IsSensor());
        UpdateMass();
        return SetActive(isActive_);
    }
    if (std::exchange(isGone_, true)) return;
    if (scene_) scene_->RemoveObject(this);
    system_.DestroyObject(*this);
}

// --- the body

void PhyObject2D::AddToWorld(PhyScene2D &scene) {
    scene_ = &scene;
    body_ = scene.GetWorld().CreateBody(&bodyDef_);
    isActive_ = true;
    pendingChanges_ = {};
    trail_ = {};
    AddFixture(shape_.get(), density_);
}

void PhyObject2D::RemoveFromWorld() {
    fixtures_.clear();
    std::exchange(scene_, nullptr)->GetWorld().DestroyBody(std::exchange(body_, nullptr));
}

bool PhyObject2D::IsStepping() const { return body_ && scene_->IsStepping(); }
bool PhyObject2D::CanRebuild() const { return body_ && !IsStepping(); }

void PhyObject2D::UpdateMass() {
    if (!body_) return;
    if (scene_->IsStepping()) return scene_->ApplyChangesAfterStep(*this);
    body_->SetFixedRotation(bodyDef_.fixedRotation);
    b2MassData sum{0, b2Vec2_zero, 0};
    thickness_ = kMaxShapeSize, reach_ = 0;
    for (const Fixture &fixture : fixtures_) {
        const ShapeSize size = GetSize(*fixture.live->GetShape());
        thickness_ = std::min(thickness_, size.thickness);
        reach_ = std::max(reach_, size.reach);
        b2MassData part;
        fixture.live->GetShape()->ComputeMass(&part, fixture.density);
        sum = {sum.mass + part.mass, sum.center + part.mass * part.center, sum.I + part.I};
    }
    if (sum.mass < kMinMass) {
        sum = {1, b2Vec2_zero, 0};
    } else {
        sum.center *= 1 / sum.mass;
        // The inertia about the origin. Box2D subtracts the part that is due to the offset of the center, and the rest
        // must be positive.
        sum.I = std::max({sum.I, sum.mass * sum.center.LengthSquared() * 1.0001f, sum.mass * 1e-9f});
    }
    inertia_ = bodyDef_.fixedRotation ? 0 : sum.I - sum.mass * sum.center.LengthSquared();
    body_->SetMassData(&sum);
    if (std::exchange(joinedMass_, body_->GetMass()) != body_->GetMass()) RecreateJoints();
}

void PhyObject2D::RecreateJoints() {
    for (b2JointEdge *edge = body_->GetJointList(); edge;) {
        PhyJoint2D *joint = PhyJoint2D::Of(*edge->joint);
        edge = edge->next;
        if (joint) joint->Recreate();
    }
}

void PhyObject2D::SetBodyType(BodyType type) {
    bodyDef_.type = b2BodyType(type);
    if (!body_ || body_->GetType() == bodyDef_.type) return;
    if (scene_->IsStepping()) return scene_->ApplyChangesAfterStep(*this);
    WakeAround();
    trail_ = {}; // so that RestoreStablePose does not return it to an earlier position
    body_->SetType(bodyDef_.type);
    UpdateMass();
    scene_->ReportEndedContacts();
}

float PhyObject2D::GetTunnelingDistance(float seconds) const {
    const float speed = body_->GetLinearVelocity().Length() + std::abs(body_->GetAngularVelocity()) * reach_;
    const float distance = speed * seconds;
    return distance > thickness_ ? distance : 0;
}

void PhyObject2D::BeginStep() {
    trail_.before = {body_->GetPosition(), body_->GetAngle()};
    trail_.center = body_->GetWorldCenter();
    if (IsStable()) trail_.home = trail_.before;
}

bool PhyObject2D::EndStep() {
    const float distance = b2Distance(body_->GetWorldCenter(), trail_.center);
    trail_.stableSteps = distance <= kMaxStableMovement ? std::min(trail_.stableSteps + 1, kStableSteps) : 0;
    trail_.unstableSteps = distance <= kMinUnstableMovement ? 0 : trail_.unstableSteps + 1;
    return body_->GetLinearVelocity().IsValid() && std::isfinite(body_->GetAngle() + body_->GetAngularVelocity()) &&
           (IsStable() || (IsWithin(GetPosition(), kMaxCoordinate) && trail_.unstableSteps < kStableSteps));
}

void PhyObject2D::RestoreStablePose() {
    const Pose home = std::exchange(trail_, {}).home;
    body_->SetTransform(home.position, home.angle);
    // Box2D resets the velocity of a body that becomes static, and removes the contacts whenever the type changes. The
    // contacts have to go, too, because their impulses may not be numbers. The body may be static already, so it
    // becomes kinematic first.
    body_->SetType(b2_kinematicBody);
    body_->SetType(b2_staticBody);
    body_->SetType(bodyDef_.type);
    UpdateMass();
    RecreateJoints();
}

void PhyObject2D::Place() {
    if (!body_) return;
    pendingChanges_.place = scene_->IsStepping();
    if (pendingChanges_.place) return scene_->ApplyChangesAfterStep(*this);
    if (body_->GetPosition() == bodyDef_.position && body_->GetAngle() == bodyDef_.angle) return;
    WakeAround();
    isPlaced_ = body_->GetContactList();
    trail_ = {};
    body_->SetTransform(bodyDef_.position, bodyDef_.angle);
    WakeAround();
}

void PhyObject2D::WakeAround() {
    struct Callback final : b2QueryCallback {
        bool ReportFixture(b2Fixture *fixture) override {
            fixture->GetBody()->SetAwake(true);
            return true;
        }
    } callback;
    body_->SetAwake(true);
    for (b2JointEdge *edge = body_->GetJointList(); edge; edge = edge->next) edge->other->SetAwake(true);
    if (!body_->IsEnabled()) return;
    for (const Fixture &fixture : fixtures_) scene_->GetWorld().QueryAABB(&callback, fixture.live->GetAABB(0));
}

bool PhyObject2D::SetPosition(const Vector2 &position) {
    if (!IsWithin(position, kMaxCoordinate)) return false;
    bodyDef_.position = ToBox(position);
    Place();
    return true;
}

bool PhyObject2D::SetRotation(float angle) {
    if (!IsWithin(angle, kMaxFactor)) return false;
    bodyDef_.angle = angle;
    Place();
    return true;
}

Vector2 PhyObject2D::GetPosition() const { return FromBox(body_ ? body_->GetPosition() : bodyDef_.position); }

void PhyObject2D::SetSleepingAllowed(bool allowed) {
    bodyDef_.allowSleep = allowed;
    if (body_) body_->SetSleepingAllowed(allowed);
}

void PhyObject2D::SetFixedRotation(bool fixed) {
    const bool isNew = std::exchange(bodyDef_.fixedRotation, fixed) != fixed;
    UpdateMass();
    if (isNew && body_) body_->SetAwake(true);
}

bool PhyObject2D::SetLinearDamping(float damping) {
    if (!IsAmount(damping)) return false;
    bodyDef_.linearDamping = damping;
    if (body_) body_->SetLinearDamping(damping);
    return true;
}

bool PhyObject2D::SetAngularDamping(float damping) {
    if (!IsAmount(damping)) return false;
    bodyDef_.angularDamping = damping;
    if (body_) body_->SetAngularDamping(damping);
    return true;
}

void PhyObject2D::SetActive(bool active) {
    if (!body_) return;
    isActive_ = active;
    if (body_->IsEnabled() == active) return;
    if (scene_->IsStepping()) return scene_->ApplyChangesAfterStep(*this);
    body_->SetEnabled(active);
    WakeAround();
    scene_->ReportEndedContacts();
}

void PhyObject2D::SetSleeping(bool sleeping) {
    if (body_) body_->SetAwake(!sleeping);
}

// --- motion

bool PhyObject2D::SetLinearVelocity(const Vector2 &velocity) {
    if (!IsWithin(velocity, kMaxVelocity)) return false;
    if (body_) body_->SetLinearVelocity(ToBox(velocity));
    if (IsStepping()) {
        pendingChanges_.velocity = velocity;
        scene_->ApplyChangesAfterStep(*this);
    }
    return true;
}

Vector2 PhyObject2D::GetLinearVelocity() const { return FromBox(body_ ? body_->GetLinearVelocity() : b2Vec2_zero); }

bool PhyObject2D::SetAngularVelocity(float velocity) {
    if (!IsWithin(velocity, kMaxVelocity)) return false;
    if (body_) body_->SetAngularVelocity(velocity);
    if (IsStepping()) {
        pendingChanges_.spin = velocity;
        scene_->ApplyChangesAfterStep(*this);
    }
    return true;
}

bool PhyObject2D::IsPushWithinLimit(float turn, float bound) const {
    return IsWithin(turn, GetMass() > 0 && inertia_ > 0 ? std::min(bound * inertia_, kMaxForce) : kMaxForce);
}

bool PhyObject2D::IsPushWithinLimit(const Vector2 &push, const Vector2 &point, float bound) const {
    if (!IsWithin(push, kMaxForce) || !IsWithin(point, kMaxCoordinate)) return false;
    return GetMass() == 0 || (IsWithin(push, bound * GetMass()) &&
                              IsPushWithinLimit(b2Cross(ToBox(point) - body_->GetWorldCenter(), ToBox(push)), bound));
}

bool PhyObject2D::ApplyLinearImpulse(const Vector2 &impulse, const Vector2 &point) {
    if (!IsPushWithinLimit(impulse, point, kMaxVelocity)) return false;
    if (body_) body_->ApplyLinearImpulse(ToBox(impulse), ToBox(point), true);
    return true;
}

bool PhyObject2D::ApplyForce(const Vector2 &force, const Vector2 &point) {
    if (!IsPushWithinLimit(force, point, kMaxAcceleration)) return false;
    if (body_) body_->ApplyForce(ToBox(force), ToBox(point), true);
    return true;
}

bool PhyObject2D::ApplyAngularImpulse(float impulse) {
    if (!IsPushWithinLimit(impulse, kMaxVelocity)) return false;
    if (body_) body_->ApplyAngularImpulse(impulse, true);
    return true;
}

bool PhyObject2D::ApplyTorque(float torque) {
    if (!IsPushWithinLimit(torque, kMaxAcceleration)) return false;
    if (body_) body_->ApplyTorque(torque, true);
    return true;
}

// --- fixtures

void PhyObject2D::SetCategory(uint16_t bits) {
    if (std::exchange(fixtureDef_.filter.categoryBits, bits) != bits) UpdateFilter();
}

void PhyObject2D::SetCollideMask(uint16_t bits) {
    if (std::exchange(fixtureDef_.filter.maskBits, bits) != bits) UpdateFilter();
}

void PhyObject2D::UpdateFilter() {
    if (!body_) return;
    for (const Fixture &fixture : fixtures_) fixture.live->SetFilterData(fixtureDef_.filter);
    WakeAround();
    // The contact filter may have called this. Box2D then forgets which other contacts it has to filter again, so
    // repeat this after the step.
    pendingChanges_.filter = scene_->IsStepping();
    if (pendingChanges_.filter) scene_->ApplyChangesAfterStep(*this);
}

bool PhyObject2D::SetDensity(float density) {
    if (!IsAmount(density)) return false;
    for (Fixture &fixture : fixtures_) fixture.density = density;
    UpdateMass();
    if (std::exchange(density_, density) != density && body_) body_->SetAwake(true);
    return true;
}

bool PhyObject2D::SetRestitution(float restitution) {
    if (!IsAmount(restitution)) return false;
    if (std::exchange(fixtureDef_.restitution, restitution) != restitution) UpdateSurface();
    return true;
}

bool PhyObject2D::SetFriction(float friction) {
    if (!IsAmount(friction)) return false;
    if (std::exchange(fixtureDef_.friction, friction) != friction) UpdateSurface();
    return true;
}

void PhyObject2D::UpdateSurface() {
    if (!body_) return;
    for (const Fixture &fixture : fixtures_) {
        fixture.live->SetFriction(fixtureDef_.friction);
        fixture.live->SetRestitution(fixtureDef_.restitution);
    }
    // Existing contacts keep the values that they were created with.
    for (b2ContactEdge *edge = body_->GetContactList(); edge; edge = edge->next) {
        edge->contact->ResetFriction();
        edge->contact->ResetRestitution();
    }
    WakeAround();
}

void PhyObject2D::SetSensor(bool sensor) {
    fixtureDef_.isSensor = sensor;
    if (!body_) return;
    if (scene_->IsStepping()) return scene_->ApplyChangesAfterStep(*this);
    if (std::ranges::any_of(fixtures_, [&](const Fixture &own) { return own.live->IsSensor() != sensor; }))
        WakeAround();
    for (const Fixture &fixture : fixtures_) fixture.live->SetSensor(sensor);
    // Contacts of a sensor have no points, which the solver cannot handle. Their next update enables them again.
    for (b2ContactEdge *edge = body_->GetContactList(); edge; edge = edge->next)
        if (edge->contact->GetManifold()->pointCount == 0) edge->contact->SetEnabled(false);
}

bool PhyObject2D::AddFixture(const b2Shape *shape, float density) {
    if (!shape || !IsAmount(density)) return false;
    if (!CanRebuild()) return true;
    b2FixtureDef def = fixtureDef_;
    def.shape = shape;
    fixtures_.push_back({body_->CreateFixture(&def), density});
    UpdateMass();
    WakeAround();
    return true;
}

bool PhyObject2D::AddCircleFixture(float radius, float density, const Vector2 &offset) {
    return AddFixture(MakeCircle(radius, offset).get(), density);
}

bool PhyObject2D::AddBoxFixture(const Vector2 &halfSize, float density, const Vector2 &offset) {
    return AddFixture(MakeBox(halfSize, offset).get(), density);
}

bool PhyObject2D::AddPolygonFixture(std::span<const Vector2> points, float density) {
    return AddFixture(MakePolygon(points).get(), density);
}

bool PhyObject2D::DestroyFixture(uint16_t index) {
    if (!CanRebuild() || index >= fixtures_.size()) return false;
    body_->DestroyFixture(fixtures_[index].live);
    fixtures_.erase(fixtures_.begin() + index);
    UpdateMass();
    scene_->ReportEndedContacts();
    return true;
}

} // namespace kivo::physics2d
