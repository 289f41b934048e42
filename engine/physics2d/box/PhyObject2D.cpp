#include "engine/physics2d/box/PhyObject2D.h"

#include "engine/physics2d/box/Limits.h"
#include "engine/physics2d/box/PhyScene2D.h"
#include "engine/physics2d/box/PhySys2D.h"

#include <box2d/b2_contact.h>

#include <algorithm>
#include <utility>

namespace kivo::physics2d {

PhyObject2D::PhyObject2D(PhySys2D &system, uint32_t id, ShapePtr shape)
    : system_(system), id_(id), shape_(std::move(shape)) {
    bodyDef_.type = b2_dynamicBody;
    fixtureDef_.friction = 0;
    fixtureDef_.restitution = 0.5f;
    fixtureDef_.userData.pointer = reinterpret_cast<uintptr_t>(this);
}

void PhyObject2D::Release() {
    if (std::exchange(isReleased_, true)) return;
    const auto held = shared_from_this();
    link_.Detach();
    Settle();
}

void PhyObject2D::Settle() {
    if (scene_ && scene_->IsStepping()) return scene_->SettleAfterStep(*this);
    if (!isReleased_) {
        SetSensor(IsSensor());
        return UpdateMass();
    }
    if (std::exchange(isGone_, true)) return;
    if (scene_) scene_->RemoveObject(this);
    system_.DestroyObject(*this);
}

// --- the body

void PhyObject2D::AddToWorld(PhyScene2D &scene) {
    scene_ = &scene;
    body_ = scene.GetWorld().CreateBody(&bodyDef_);
    AddFixture(shape_.get(), density_);
}

void PhyObject2D::RemoveFromWorld() {
    fixtures_.clear();
    std::exchange(scene_, nullptr)->GetWorld().DestroyBody(std::exchange(body_, nullptr));
}

bool PhyObject2D::CanRebuild() const { return body_ && !scene_->IsStepping(); }

void PhyObject2D::UpdateMass() {
    if (!body_) return;
    if (scene_->IsStepping()) return scene_->SettleAfterStep(*this);
    body_->SetFixedRotation(bodyDef_.fixedRotation);
    b2MassData sum{0, b2Vec2_zero, 0};
    for (const Fixture &fixture : fixtures_) {
        b2MassData part;
        fixture.live->GetShape()->ComputeMass(&part, fixture.density);
        sum = {sum.mass + part.mass, sum.center + part.mass * part.center, sum.I + part.I};
    }
    if (sum.mass < kLightest) {
        sum = {1, b2Vec2_zero, 0};
    } else {
        sum.center *= 1 / sum.mass;
        // The inertia round the origin, which has to stay visibly above the centre's share in it.
        sum.I = std::max({sum.I, sum.mass * sum.center.LengthSquared() * 1.0001f, sum.mass * 1e-9f});
    }
    inertia_ = bodyDef_.fixedRotation ? 0 : sum.I - sum.mass * sum.center.LengthSquared();
    body_->SetMassData(&sum);
}

void PhyObject2D::SetBodyType(BodyType type) {
    bodyDef_.type = b2BodyType(type);
    if (!CanRebuild()) return;
    body_->SetType(bodyDef_.type);
    UpdateMass();
    scene_->DeliverEnds();
}

void PhyObject2D::Place() {
    if (!CanRebuild() || (body_->GetPosition() == bodyDef_.position && body_->GetAngle() == bodyDef_.angle)) return;
    WakeAround();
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
    if (!body_->IsEnabled()) return;
    body_->SetAwake(true);
    for (const Fixture &fixture : fixtures_) scene_->GetWorld().QueryAABB(&callback, fixture.live->GetAABB(0));
}

bool PhyObject2D::SetPosition(const Vector2 &position) {
    if (!IsWithin(position, kFarthest)) return false;
    bodyDef_.position = ToBox(position);
    Place();
    return true;
}

bool PhyObject2D::SetRotation(float angle) {
    if (!IsWithin(angle, kLargestFactor)) return false;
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
    bodyDef_.fixedRotation = fixed;
    UpdateMass();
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
    if (!CanRebuild()) return;
    body_->SetEnabled(active);
    WakeAround();
    scene_->DeliverEnds();
}

void PhyObject2D::SetSleeping(bool sleeping) {
    if (body_) body_->SetAwake(!sleeping);
}

// --- motion

bool PhyObject2D::SetLinearVelocity(const Vector2 &velocity) {
    if (!IsWithin(velocity, kFastest)) return false;
    if (body_) body_->SetLinearVelocity(ToBox(velocity));
    return true;
}

Vector2 PhyObject2D::GetLinearVelocity() const { return FromBox(body_ ? body_->GetLinearVelocity() : b2Vec2_zero); }

bool PhyObject2D::SetAngularVelocity(float velocity) {
    if (!IsWithin(velocity, kFastest)) return false;
    if (body_) body_->SetAngularVelocity(velocity);
    return true;
}

bool PhyObject2D::Bears(float turn, float bound) const {
    return IsWithin(turn, GetMass() > 0 && inertia_ > 0 ? std::min(bound * inertia_, kStrongest) : kStrongest);
}

bool PhyObject2D::Bears(const Vector2 &push, const Vector2 &point, float bound) const {
    if (!IsWithin(push, kStrongest) || !IsWithin(point, kFarthest)) return false;
    return GetMass() == 0 || (IsWithin(push, bound * GetMass()) &&
                              Bears(b2Cross(ToBox(point) - body_->GetWorldCenter(), ToBox(push)), bound));
}

bool PhyObject2D::ApplyLinearImpulse(const Vector2 &impulse, const Vector2 &point) {
    if (!Bears(impulse, point, kFastest)) return false;
    if (body_) body_->ApplyLinearImpulse(ToBox(impulse), ToBox(point), true);
    return true;
}

bool PhyObject2D::ApplyForce(const Vector2 &force, const Vector2 &point) {
    if (!Bears(force, point, kHardest)) return false;
    if (body_) body_->ApplyForce(ToBox(force), ToBox(point), true);
    return true;
}

bool PhyObject2D::ApplyAngularImpulse(float impulse) {
    if (!Bears(impulse, kFastest)) return false;
    if (body_) body_->ApplyAngularImpulse(impulse, true);
    return true;
}

bool PhyObject2D::ApplyTorque(float torque) {
    if (!Bears(torque, kHardest)) return false;
    if (body_) body_->ApplyTorque(torque, true);
    return true;
}

// --- fixtures

void PhyObject2D::SetCategory(uint16_t bits) {
    fixtureDef_.filter.categoryBits = bits;
    for (const Fixture &fixture : fixtures_) fixture.live->SetFilterData(fixtureDef_.filter);
}

void PhyObject2D::SetCollideMask(uint16_t bits) {
    fixtureDef_.filter.maskBits = bits;
    for (const Fixture &fixture : fixtures_) fixture.live->SetFilterData(fixtureDef_.filter);
}

bool PhyObject2D::SetDensity(float density) {
    if (!IsAmount(density)) return false;
    density_ = density;
    for (Fixture &fixture : fixtures_) fixture.density = density;
    UpdateMass();
    return true;
}

bool PhyObject2D::SetRestitution(float restitution) {
    if (!IsAmount(restitution)) return false;
    fixtureDef_.restitution = restitution;
    for (const Fixture &fixture : fixtures_) fixture.live->SetRestitution(restitution);
    return true;
}

bool PhyObject2D::SetFriction(float friction) {
    if (!IsAmount(friction)) return false;
    fixtureDef_.friction = friction;
    for (const Fixture &fixture : fixtures_) fixture.live->SetFriction(friction);
    return true;
}

void PhyObject2D::SetSensor(bool sensor) {
    fixtureDef_.isSensor = sensor;
    if (!body_) return;
    if (scene_->IsStepping()) return scene_->SettleAfterStep(*this);
    if (std::ranges::any_of(fixtures_, [&](const Fixture &own) { return own.live->IsSensor() != sensor; }))
        WakeAround();
    for (const Fixture &fixture : fixtures_) fixture.live->SetSensor(sensor);
    // What touched as a sensor has no points that could be solved. Its next update enables it again.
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

void PhyObject2D::DestroyFixture(uint16_t index) {
    if (!CanRebuild() || index >= fixtures_.size()) return;
    body_->DestroyFixture(fixtures_[index].live);
    fixtures_.erase(fixtures_.begin() + index);
    UpdateMass();
    scene_->DeliverEnds();
}

} // namespace kivo::physics2d
