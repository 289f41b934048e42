#include "engine/physics2d/box/PhyScene2D.h"

#include "engine/common/log/LogPrint.h"
#include "engine/physics2d/box/Limits.h"
#include "engine/physics2d/box/PhyJoint2D.h"
#include "engine/physics2d/box/PhyObject2D.h"
#include "engine/physics2d/box/PhySys2D.h"

#include <algorithm>
#include <box2d/b2_contact.h>
#include <box2d/b2_joint.h>
#include <functional>
#include <tuple>
#include <unordered_set>
#include <utility>

namespace kivo::physics2d {

using common::LogError;

constexpr int kVelocityIterations = 20;
constexpr int kPositionIterations = 10;

static bool HoldsItsCentre(b2Body &body) {
    for (b2Fixture *fixture = body.GetFixtureList(); fixture; fixture = fixture->GetNext())
        if (!fixture->IsSensor() && fixture->TestPoint(body.GetWorldCenter())) return true;
    return false;
}

PhyScene2D::PhyScene2D(PhySys2D &system) : system_(system) {
    world_.SetContactFilter(this);
    world_.SetContactListener(this);
    world_.SetDestructionListener(this);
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
        if (!object->GetScene()) object->Release(); // a callback may have given it another home
    }
    filter_ = listener_ = nullptr;
    system_.RemoveScene(*this);
}

bool PhyScene2D::SetGravity(const Vector2 &gravity) {
    if (!IsWithin(gravity, kHardest)) return false;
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
    DeliverEnds();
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
    // Whom it kept from colliding may touch already, and the library looks only at what has moved.
    for (b2Fixture *fixture = body.GetFixtureList(); fixture; fixture = fixture->GetNext()) fixture->Refilter();
}

void PhyScene2D::SayGoodbye(b2Joint *joint) { PhyJoint2D::Forget(*joint); }

IColResult2D *PhyScene2D::SweepTest(IPhyObject2D &object, const Vector2 &from, const Vector2 &to, uint16_t filter,
                                    uint16_t group) {
    return queries_.SweepTest(static_cast<PhyObject2D &>(object), from, to, filter, group);
}

void PhyScene2D::DrawDebug() {
    if (drawer_) drawer_->Draw(world_);
}

// --- a step

bool PhyScene2D::Step(float seconds) {
    if (isStepping_ || isReleased_ || !IsWithin(seconds, kLongestStep)) return false;
    const auto held = shared_from_this();
    const bool hasJoints = world_.GetJointCount() > 0;
    FollowTheFastest(seconds);
    NoteStarts();
    if (hasJoints)
        for (const auto &[id, object] : objects_) object->BeginStep();
    isStepping_ = true;
    world_.Step(seconds < kShortestStep ? 0 : seconds, kVelocityIterations, kPositionIterations);
    isStepping_ = false;
    TakeBackWhatFellThrough();

    const bool mustEnd = isReleased_;
    for (b2Joint *joint : std::exchange(endedJoints_, {})) DestroyJoint(*joint);
    if (hasJoints) BringBackTheLost();
    for (const ObjectPtr &object : std::exchange(unsettled_, {})) object->Settle();
    if (mustEnd) End();
    return true;
}

static bool IsTouching(const b2Contact &contact) {
    return contact.IsTouching() && !contact.GetFixtureA()->IsSensor() && !contact.GetFixtureB()->IsSensor();
}

// Whether something that can give way touches it ahead, on its way.
static bool PushesOthers(b2Body &body) {
    const b2Vec2 way = body.GetLinearVelocity();
    for (b2ContactEdge *edge = body.GetContactList(); edge; edge = edge->next) {
        if (edge->other->GetType() != b2_dynamicBody || !IsTouching(*edge->contact)) continue;
        b2WorldManifold manifold;
        edge->contact->GetWorldManifold(&manifold);
        const bool isFirst = edge->contact->GetFixtureA()->GetBody() == &body; // the normal leads away from the first
        if ((isFirst ? 1 : -1) * b2Dot(manifold.normal, way) > 0.1f * way.Length()) return true;
    }
    return false;
}

// All that can fall and meets one of these in such a contact, or others that do.
static std::unordered_set<const b2Body *> FindHeaps(b2World &world, bool (*bears)(b2Body &),
                                                    bool (*counts)(const b2Contact &)) {
    std::unordered_set<const b2Body *> heaps;
    std::vector<b2Body *> open;
    for (b2Body *body = world.GetBodyList(); body; body = body->GetNext())
        if (bears(*body)) open.push_back(body);
    while (!open.empty()) {
        b2Body &body = *open.back();
        open.pop_back();
        for (b2ContactEdge *edge = body.GetContactList(); edge; edge = edge->next)
            if (edge->other->GetType() == b2_dynamicBody && counts(*edge->contact) && heaps.insert(edge->other).second)
                open.push_back(edge->other);
    }
    return heaps;
}

// The library follows bodies on their way only to what does not move, but for those that it is told are fast. Without
// that a ball would pass through a flipper. Whom such a one meets costs a look at all contacts, so in a rain of sparks
// only the fastest are followed: all of them took seconds. Nor is anybody who pushes others in a heap that stands on
// something: there they push each other on until the library gives up on the floor. But a heap that is thrown at a door
// is followed: what hangs on joints stops only whom the library follows.
void PhyScene2D::FollowTheFastest(float seconds) {
    constexpr size_t kLooks = 100'000;
    leaps_.clear();
    for (const auto &[id, object] : objects_) {
        object->GetBody()->SetBullet(false);
        if (const float leap = object->GetLeap(seconds); leap > 0) leaps_.emplace_back(leap, object->GetBody());
    }
    const auto pushing = std::ranges::partition(leaps_, [](const Leap &leap) { return !PushesOthers(*leap.second); });
    if (!pushing.empty()) {
        const auto standing = FindHeaps(
            world_, [](b2Body &body) { return body.GetType() != b2_dynamicBody; }, IsTouching);
        const auto atDoors = FindHeaps(
            world_, [](b2Body &body) { return body.GetType() == b2_dynamicBody && body.GetJointList(); },
            [](const b2Contact &) { return true; });
        const auto held = std::ranges::remove_if(pushing, [&](const Leap &leap) {
            return standing.contains(leap.second) && !atDoors.contains(leap.second);
        });
        leaps_.erase(held.begin(), held.end());
    }
    const size_t most = kLooks / (leaps_.size() + size_t(world_.GetContactCount()) + 1);
    if (leaps_.size() > most) {
        std::ranges::nth_element(leaps_, leaps_.begin() + ptrdiff_t(most), std::greater(), &Leap::first);
        leaps_.resize(most);
    }
    for (const auto &[leap, body] : leaps_) body->SetBullet(true);
}

void PhyScene2D::NoteStarts() {
    justMet_.clear();
    starts_.clear();
    for (b2Body *body = world_.GetBodyList(); body; body = body->GetNext()) {
        if (body->GetType() == b2_kinematicBody) PhyObject2D::Of(*body).NoteStart();
        if (body->GetType() == b2_dynamicBody && body->IsEnabled())
            starts_.push_back({body, body->GetWorldCenter(), body->GetPosition(), body->GetAngle()});
    }
}

// The contact may name them the other way round.
bool PhyScene2D::HaveJustMet(b2Fixture &a, b2Fixture &b) const {
    return std::ranges::any_of(justMet_,
                               [&](const auto &met) { return met == std::pair(&a, &b) || met == std::pair(&b, &a); });
}

// What the other body of a contact holds against this one; null where one of the two is a sensor.
static b2Fixture *GetWall(const b2ContactEdge &edge) {
    b2Fixture *a = edge.contact->GetFixtureA(), *b = edge.contact->GetFixtureB();
    if (a->IsSensor() || b->IsSensor()) return nullptr;
    return a->GetBody() == edge.other ? a : b;
}

static bool IsInsideOfSomethingStatic(b2Body &body, const b2Vec2 &centre) {
    for (b2ContactEdge *edge = body.GetContactList(); edge; edge = edge->next)
        if (edge->other->GetType() == b2_staticBody)
            if (b2Fixture *wall = GetWall(*edge); wall && wall->TestPoint(centre)) return true;
    return false;
}

bool PhyScene2D::Crosses(const b2ContactEdge &edge, const b2Vec2 &from, const b2Vec2 &to, b2Vec2 &normal) const {
    b2Fixture *wall = from == to ? nullptr : GetWall(edge);
    b2RayCastOutput hit;
    if (!wall || HaveJustMet(*edge.contact->GetFixtureA(), *edge.contact->GetFixtureB()) ||
        !wall->RayCast(&hit, {from, to, 1}, 0))
        return false;
    normal = hit.normal;
    return true;
}

PhyScene2D::Passed PhyScene2D::FindPassed(const Start &start) const {
    // Seen from a lift that whirls, whoever rests beside it flies round it: a straight way would cut through it.
    constexpr float kMostTurn = 0.3f;
    const b2Vec2 now = start.body->GetWorldCenter();
    b2ContactEdge *const contacts = start.body->GetContactList();
    const auto findStatic = [&](const b2Vec2 &to) {
        Passed passed;
        for (b2ContactEdge *edge = contacts; edge && !passed.wall; edge = edge->next)
            if (edge->other->GetType() == b2_staticBody && Crosses(*edge, start.centre, to, passed.normal))
                passed.wall = edge->other;
        return passed;
    };
    if (const Passed passed = findStatic(now); passed.wall) return passed;
    for (b2ContactEdge *edge = contacts; edge; edge = edge->next) {
        if (edge->other->GetType() != b2_kinematicBody) continue;
        const b2Transform &before = PhyObject2D::Of(*edge->other).GetStart();
        if (std::abs(b2MulT(before.q, edge->other->GetTransform().q).GetAngle()) > kMostTurn) continue;
        const b2Vec2 carried = edge->other->GetWorldPoint(b2MulT(before, start.centre));
        Passed passed{edge->other};
        if (!Crosses(*edge, carried, now, passed.normal)) continue;
        if (!findStatic(carried).wall) passed.shift = carried - start.centre; // else it would press him into a wall
        return passed;
    }
    return {};
}

// In a heap the library gives up on whom it has followed for a while, and then even a floor no longer counts for him.
// Who has come with his middle through something static, or through a lift, goes back to where he was, and stops there;
// a lift has taken that place along. The script's filter has been heard: whom it lets through has no contact. But whom
// it holds since this very step may have passed before that. And who began inside of something static is on his way
// out, which may lead through what lies beside it.
void PhyScene2D::TakeBackWhatFellThrough() {
    for (const Start &start : starts_) {
        b2Body &body = *start.body;
        const Passed passed = FindPassed(start);
        if (!passed.wall || IsInsideOfSomethingStatic(body, start.centre)) continue;
        if (!HoldsItsCentre(body)) continue; // a ring may have it on the far side of a wall
        const b2Vec2 velocity = body.GetLinearVelocity();
        const b2Vec2 inwards = velocity - passed.wall->GetLinearVelocityFromWorldPoint(body.GetWorldCenter());
        body.SetTransform(start.position + passed.shift, start.angle);
        body.SetLinearVelocity(velocity - std::min(b2Dot(inwards, passed.normal), 0.f) * passed.normal);
    }
}

void PhyScene2D::SettleAfterStep(PhyObject2D &object) { unsettled_.push_back(object.shared_from_this()); }

// Joints that contradict each other can make the library's correction of places run away, and 0 times infinity then
// spoils also what has no mass, with all that is joined to it.
void PhyScene2D::BringBackTheLost() {
    std::vector<PhyObject2D *> torn;
    for (const auto &[id, object] : objects_)
        if (!object->EndStep()) torn.push_back(object);
    if (torn.empty()) return;
    // And what is thrown about with them. Elsewhere a fast wheel may turn as it should.
    for (size_t i = 0; i < torn.size(); ++i) {
        for (b2JointEdge *edge = torn[i]->GetBody()->GetJointList(); edge; edge = edge->next) {
            PhyObject2D &other = PhyObject2D::Of(*edge->other);
            if (!other.IsCalm() && std::ranges::find(torn, &other) == torn.end()) torn.push_back(&other);
        }
    }
    for (PhyObject2D *object : torn) object->BringBack();
    if (PhyJoint2D *joint = FindContradiction(torn)) joint->GiveWay();
    DeliverEnds();
}

// Once more the same joints would do the same, but without the prismatic one they do not. The innocent are back where
// their joints hold, so the strain tells whose it is.
PhyJoint2D *PhyScene2D::FindContradiction(std::span<PhyObject2D *const> torn) {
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
    const bool holds = filter_->ShouldCollide(PhyObject2D::Of(*a), PhyObject2D::Of(*b));
    if (holds && isStepping_) justMet_.emplace_back(a, b);
    return holds;
}

void PhyScene2D::BeginContact(b2Contact *contact) {
    if (listener_)
        listener_->OnBeginContact(PhyObject2D::Of(*contact->GetFixtureA()), PhyObject2D::Of(*contact->GetFixtureB()));
}

void PhyScene2D::PreSolve(b2Contact *contact, const b2Manifold *) {
    if (listener_)
        listener_->OnContact(PhyObject2D::Of(*contact->GetFixtureA()), PhyObject2D::Of(*contact->GetFixtureB()));
}

void PhyScene2D::EndContact(b2Contact *contact) {
    if (!listener_) return;
    PhyObject2D &a = PhyObject2D::Of(*contact->GetFixtureA()), &b = PhyObject2D::Of(*contact->GetFixtureB());
    if (isStepping_)
        listener_->OnEndContact(a, b);
    else
        ends_.emplace_back(a.shared_from_this(), b.shared_from_this());
}

void PhyScene2D::DeliverEnds() {
    const auto held = shared_from_this();
    while (!ends_.empty()) {
        const auto [a, b] = std::move(ends_.front());
        ends_.pop_front();
        if (listener_) listener_->OnEndContact(*a, *b);
    }
}

} // namespace kivo::physics2d
