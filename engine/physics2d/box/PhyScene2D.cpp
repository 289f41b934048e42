#include "engine/physics2d/box/PhyScene2D.h"

#include "engine/common/log/LogPrint.h"
#include "engine/physics2d/box/Limits.h"
#include "engine/physics2d/box/PhyJoint2D.h"
#include "engine/physics2d/box/PhyObject2D.h"
#include "engine/physics2d/box/PhySys2D.h"

#include <algorithm>
#include <box2d/b2_contact.h>
#include <box2d/b2_joint.h>
#include <cmath>
#include <functional>
#include <tuple>
#include <utility>

namespace kivo::physics2d {

using common::LogError;

constexpr int kVelocityIterations = 20;
constexpr int kPositionIterations = 10;
constexpr float kMaxPartDuration = 1.f / 60; // of a step, in seconds; longer parts press heaps through the floor
constexpr float kMaxParts = 4;               // per step, so that a slow machine does not fall further behind
constexpr float kMaxPushDepth = 0.08f;       // how far a driven body may push another out of itself in a part

PhyScene2D::PhyScene2D(PhySys2D &system) : system_(system) {
    world_.SetContactFilter(this);
    world_.SetContactListener(this);
    world_.SetDestructionListener(this);
    world_.SetAutoClearForces(false); // the forces act in all parts of a step
    if (common::g_interfaces.renderer)
        drawer_ = std::make_unique<KivoDebugDrawer>();
    else
        LogError("You must activate render.dll to enable debug draw!");
    world_.SetDebugDraw(drawer_.get());
}

void PhyScene2D::Release() {
    if (!std::exchange(isReleased_, true) && !isStepping_) End();
}

void PhyScene2D::End() {
    const auto held = shared_from_this();
    while (!objects_.empty()) {
        const ObjectPtr object = objects_.begin()->second->shared_from_this();
        RemoveObject(object.get());
        if (!object->GetScene()) object->Release(); // unless a callback has added it to another scene
    }
    filter_ = listener_ = nullptr;
    system_.RemoveScene(*this);
}

bool PhyScene2D::SetGravity(const Vector2 &gravity) {
    if (!IsWithin(gravity, kMaxAcceleration)) return false;
    if (ToBox(gravity) == world_.GetGravity()) return true;
    world_.SetGravity(ToBox(gravity));
    for (b2Body *body = world_.GetBodyList(); body; body = body->GetNext()) body->SetAwake(true);
    return true;
}

Vector2 PhyScene2D::GetGravity() const { return FromBox(world_.GetGravity()); }

// --- objects and joints

bool PhyScene2D::RefusesChanges() const {
    if (isStepping_) LogError("You can not add or remove object during callbacks!");
    return isStepping_;
}

bool PhyScene2D::Contains(const IPhyObject2D &object) const {
    return static_cast<const PhyObject2D &>(object).GetScene() == this;
}

bool PhyScene2D::AddObject(IPhyObject2D *added) {
    auto *object = static_cast<PhyObject2D *>(added);
    if (RefusesChanges() || isReleased_ || !object || object->IsReleased()) return false;
    if (object->GetScene()) {
        LogError("You can not add same object to tow difference scene !");
        return false;
    }
    object->AddToWorld(*this);
    objects_.emplace(object->GetId(), object);
    return true;
}

bool PhyScene2D::RemoveObject(IPhyObject2D *object) {
    if (RefusesChanges() || !object) return false;
    if (!Contains(*object)) {
        LogError("Object was not in the scene!");
        return false;
    }
    objects_.erase(object->GetId());
    static_cast<PhyObject2D *>(object)->RemoveFromWorld();
    ReportEndedContacts();
    return true;
}

std::unique_ptr<IPhyJoint2D> PhyScene2D::CreateJoint(const JointDef &def) {
    if (isStepping_ || def.a == def.b || !Contains(*def.a) || !Contains(*def.b)) return nullptr;
    return PhyJoint2D::Create(*this, def);
}

void PhyScene2D::DestroyJoint(b2Joint &joint) {
    if (isStepping_) return endedJoints_.push_back(&joint);
    b2Body &body = *joint.GetBodyA();
    world_.DestroyJoint(&joint);
    // The joint may have kept bodies from colliding that touch already, and Box2D only checks bodies that have moved.
    for (b2Fixture *fixture = body.GetFixtureList(); fixture; fixture = fixture->GetNext()) fixture->Refilter();
}

void PhyScene2D::SayGoodbye(b2Joint *joint) { PhyJoint2D::DetachJoint(*joint); }

IColResult2D *PhyScene2D::SweepTest(IPhyObject2D &object, const Vector2 &from, const Vector2 &to, uint16_t filter,
                                    uint16_t group) {
    return queries_.SweepTest(static_cast<PhyObject2D &>(object), from, to, filter, group);
}

void PhyScene2D::DrawDebug() {
    if (drawer_) drawer_->Draw(world_);
}

// --- a step

bool PhyScene2D::Step(float seconds) {
    if (isStepping_ || isReleased_ || !IsWithin(seconds, kMaxStep)) return false;
    const auto held = shared_from_this();
    // Steps of more than a second are not divided: such long parts press heaps into a lump, in which each further part
    // takes a minute.
    const int parts = seconds > 1 ? 1 : int(std::clamp(std::ceil(seconds / kMaxPartDuration - 0.1f), 1.f, kMaxParts));
    // Only once for all parts: otherwise a body that has stopped at a plank would be pushed through it by those behind.
    MarkBullets(seconds / float(parts));
    touched_.clear();
    for (int i = 0; i < parts && !isReleased_; ++i) StepPart(seconds / float(parts));
    world_.ClearForces();
    return true;
}

void PhyScene2D::StepPart(float seconds) {
    const bool hasJoints = world_.GetJointCount() > 0;
    if (hasJoints)
        for (const auto &[id, object] : objects_) object->BeginStep();
    isStepping_ = true;
    world_.Step(seconds < kMinStep ? 0 : seconds, kVelocityIterations, kPositionIterations);
    isStepping_ = false;

    const bool mustEnd = isReleased_;
    for (b2Joint *joint : std::exchange(endedJoints_, {})) DestroyJoint(*joint);
    if (hasJoints) RestoreDivergedObjects();
    for (const ObjectPtr &object : std::exchange(changedObjects_, {})) object->ApplyPendingChanges();
    if (mustEnd) End();
}

// Marks the fastest bodies as bullets. Box2D does not check the paths of two dynamic bodies for collisions unless one
// of them is a bullet, so a ball would pass through a flipper. Each hit of a bullet costs a search through all
// contacts. So if many sparks fly, only the fastest are marked, because marking all of them took seconds.
void PhyScene2D::MarkBullets(float seconds) {
    constexpr size_t kMaxContactChecks = 100'000;
    fastBodies_.clear();
    for (const auto &[id, object] : objects_) {
        object->GetBody()->SetBullet(false);
        if (const float distance = object->GetTunnelingDistance(seconds); distance > 0)
            fastBodies_.emplace_back(distance, object->GetBody());
    }
    const size_t most = kMaxContactChecks / (fastBodies_.size() + size_t(world_.GetContactCount()) + 1);
    if (fastBodies_.size() > most) {
        std::ranges::nth_element(fastBodies_, fastBodies_.begin() + ptrdiff_t(most), std::greater(), &FastBody::first);
        fastBodies_.resize(most);
    }
    for (const auto &[distance, body] : fastBodies_) body->SetBullet(true);
}

void PhyScene2D::ApplyChangesAfterStep(PhyObject2D &object) { changedObjects_.push_back(object.shared_from_this()); }

// If joints contradict each other, Box2D's correction of positions can diverge. The infinite values then spoil even
// bodies without mass (0 times infinity), and all that are joined to them.
void PhyScene2D::RestoreDivergedObjects() {
    std::vector<PhyObject2D *> torn;
    for (const auto &[id, object] : objects_)
        if (!object->EndStep()) torn.push_back(object);
    if (torn.empty()) return;
    // Also bring back the bodies that are thrown around with these. Elsewhere, a fast wheel may turn as intended.
    for (size_t i = 0; i < torn.size(); ++i) {
        for (b2JointEdge *edge = torn[i]->GetBody()->GetJointList(); edge; edge = edge->next) {
            PhyObject2D &other = PhyObject2D::Of(*edge->other);
            if (!other.IsStable() && std::ranges::find(torn, &other) == torn.end()) torn.push_back(&other);
        }
    }
    for (PhyObject2D *object : torn) object->RestoreStablePose();
    if (PhyJoint2D *joint = FindConflictingJoint(torn)) joint->Break();
    ReportEndedContacts();
}

// Returns the joint that has to end, because the same joints would diverge again. Without a prismatic joint they do
// not, so these come first. The other bodies are back where their joints hold, so the strain shows which joint is the
// cause.
PhyJoint2D *PhyScene2D::FindConflictingJoint(std::span<PhyObject2D *const> torn) {
    PhyJoint2D *worst = nullptr;
    std::tuple<bool, bool, float> most;
    for (const PhyObject2D *object : torn) {
        b2JointEdge *const joints = object->GetBody()->GetJointList();
        float strain = 0;
        for (b2JointEdge *edge = joints; edge; edge = edge->next) strain += PhyJoint2D::Of(*edge->joint)->GetStrain();
        for (b2JointEdge *edge = joints; edge; edge = edge->next) {
            const std::tuple rank(edge->joint->GetType() == e_prismaticJoint,
                                  object->GetBodyType() == BodyType::Dynamic, strain);
            if (worst && rank <= most) continue;
            most = rank;
            worst = PhyJoint2D::Of(*edge->joint);
        }
    }
    return worst;
}

bool PhyScene2D::ShouldCollide(b2Fixture *a, b2Fixture *b) {
    if (!filter_) return b2ContactFilter::ShouldCollide(a, b);
    return filter_->ShouldCollide(PhyObject2D::Of(*a), PhyObject2D::Of(*b));
}

// Whether other shapes of the two bodies touch as well. Both bodies list the contact, and one may have thousands of
// contacts, so search both lists at once.
static bool HaveOtherContacts(const b2Contact &contact) {
    const b2Body *a = contact.GetFixtureA()->GetBody(), *b = contact.GetFixtureB()->GetBody();
    const auto isOther = [&](const b2ContactEdge &edge, const b2Body *body) {
        return edge.contact != &contact && edge.other == body && edge.contact->IsTouching();
    };
    const b2ContactEdge *ofA = a->GetContactList(), *ofB = b->GetContactList();
    for (; ofA && ofB; ofA = ofA->next, ofB = ofB->next)
        if (isOther(*ofA, b) || isOther(*ofB, a)) return true;
    return false;
}

void PhyScene2D::BeginContact(b2Contact *contact) {
    if (listener_ && !HaveOtherContacts(*contact))
        listener_->OnBeginContact(PhyObject2D::Of(*contact->GetFixtureA()), PhyObject2D::Of(*contact->GetFixtureB()));
}

// Returns the normal that points from the body `from` to the other one.
static b2Vec2 GetNormal(const b2Contact &contact, const b2Body &from) {
    b2WorldManifold world;
    contact.GetWorldManifold(&world);
    return contact.GetFixtureA()->GetBody() == &from ? world.normal : -world.normal;
}

// Whether a body cannot move in this direction, because something static or kinematic is in the way, directly or behind
// a row of other bodies.
static bool IsBlocked(const b2Body &pushed, const b2Vec2 &direction) {
    std::vector<const b2Body *> row{&pushed};
    for (size_t i = 0; i < row.size(); ++i) {
        for (const b2ContactEdge *edge = row[i]->GetContactList(); edge; edge = edge->next) {
            if (edge->contact->GetManifold()->pointCount == 0) continue; // they do not touch, or one is a sensor
            if (b2Dot(GetNormal(*edge->contact, *row[i]), direction) < 0.5f) continue;
            if (edge->other->GetType() != b2_dynamicBody) return true;
            if (std::ranges::find(row, edge->other) == row.end()) row.push_back(edge->other);
        }
    }
    return false;
}

// If a body is squeezed between a driven body (the press) and the ground, the ground must be stronger, or it lets the
// body through. So the solver pushes the body out of the press by no more than kMaxPushDepth. A body on a lift is
// excluded: its weight presses it into the lift, and it has to come out.
static void LimitPush(b2Contact &contact, const b2Body &press, const b2Body &pushed, const b2Vec2 &gravity) {
    b2Manifold &manifold = *contact.GetManifold();
    b2WorldManifold world;
    contact.GetWorldManifold(&world);
    const float excess = -*std::min_element(world.separations, world.separations + manifold.pointCount) - kMaxPushDepth;
    const b2Vec2 direction = GetNormal(contact, press);
    if (excess <= 0 || b2Dot(direction, gravity) < -0.7f * gravity.Length() || !IsBlocked(pushed, direction)) return;
    const bool isOfB = manifold.type == b2Manifold::e_faceB; // whether localPoint is on the surface of B
    const b2Body &body = *(isOfB ? contact.GetFixtureB() : contact.GetFixtureA())->GetBody();
    manifold.localPoint += (isOfB ? excess : -excess) * body.GetLocalVector(world.normal);
}

void PhyScene2D::PreSolve(b2Contact *contact, const b2Manifold *) {
    PhyObject2D &a = PhyObject2D::Of(*contact->GetFixtureA()), &b = PhyObject2D::Of(*contact->GetFixtureB());
    if (a.IsDriven() != b.IsDriven())
        LimitPush(*contact, *(a.IsDriven() ? a : b).GetBody(), *(a.IsDriven() ? b : a).GetBody(), world_.GetGravity());
    if (listener_ && touched_.insert(std::minmax({a.GetId(), b.GetId()})).second) listener_->OnContact(a, b);
}

void PhyScene2D::EndContact(b2Contact *contact) {
    if (!listener_ || HaveOtherContacts(*contact)) return;
    PhyObject2D &a = PhyObject2D::Of(*contact->GetFixtureA()), &b = PhyObject2D::Of(*contact->GetFixtureB());
    if (isStepping_)
        listener_->OnEndContact(a, b);
    else
        endedContacts_.emplace_back(a.shared_from_this(), b.shared_from_this());
}

void PhyScene2D::ReportEndedContacts() {
    const auto held = shared_from_this();
    while (!endedContacts_.empty()) {
        const auto [a, b] = std::move(endedContacts_.front());
        endedContacts_.pop_front();
        if (listener_) listener_->OnEndContact(*a, *b);
    }
}

} // namespace kivo::physics2d
