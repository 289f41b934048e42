#include "engine/collision/contacts/MeshContacts.h"

#include "engine/collision/contacts/PairManifolds.h"
#include "engine/collision/contacts/Sole.h"

#include <BulletCollision/CollisionDispatch/btActivatingCollisionAlgorithm.h>
#include <BulletCollision/CollisionDispatch/btCollisionObjectWrapper.h>
#include <BulletCollision/CollisionDispatch/btCompoundCollisionAlgorithm.h>
#include <BulletCollision/CollisionDispatch/btManifoldResult.h>
#include <BulletCollision/CollisionShapes/btTriangleShape.h>
#include <LinearMath/btAabbUtil2.h>
#include <btBulletDynamicsCommon.h>

// Everything is in the mesh's space, unless stated otherwise. Hot path.
namespace kivo::collision {

namespace {

template <class T>
using Few = boost::container::static_vector<T, 32>;

constexpr btScalar kSame = 0.05f;     // times the slack: points closer than this count as one
constexpr btScalar kSunk = 0.1f;      // times the slack: how deep a body may lie in its ground
constexpr btScalar kAlong = 0.7f;     // cosine to a normal; directions with a smaller one run along the surface
constexpr btScalar kOnePlane = 0.99f; // cosine between two normals that count as equal
constexpr btScalar kOneWay = 1e-10f;  // squared distance between two normals for which a sole can be reused

struct Motion {
    btVector3 way = {0, 0, 0}, turn = {0, 0, 0};
};

// Returns how far an object moves in `seconds`, at a position in the world. Includes the forces on it, because Bullet
// applies them only after it has found the contacts.
Motion GetMotionOf(const btCollisionObject &object, const btVector3 &place, btScalar seconds) {
    const btRigidBody *body = btRigidBody::upcast(&object);
    if (!body || body->isStaticObject()) return {};
    const btVector3 velocity = body->getVelocityInLocalPoint(place - body->getWorldTransform().getOrigin());
    return {(velocity + body->getTotalForce() * (body->getInvMass() * seconds)) * seconds,
            body->getAngularVelocity() * seconds};
}

// Finds the contacts of one body and one mesh, in one substep.
class Meeting final : public btTriangleCallback {
public:
    Meeting(const btCollisionObjectWrapper &body, const btCollisionObjectWrapper &mesh, const btDispatcherInfo &info,
            btDispatcher &dispatcher, btManifoldResult &result, PairManifolds &manifolds);

    void Find();
    void processTriangle(btVector3 *corners, int, int) override;

private:
    struct Triangle {
        btVector3 corners[3], front, inwards[3]; // `front` is the normal, `inwards` points inside from an edge
        btVector3 under = {0, 0, 0};             // the normal, if all of the body is on that side
    };
    // The face, edge, or corner of the body that comes down first on ground with this normal.
    struct Sole {
        btVector3 normal = {0, 0, 0};
        Polygon places;
        btScalar fall = 0; // how far the fastest of these points comes down in the substep
    };
    // How the body lies on one side of a triangle.
    struct Landing {
        Sole sole;
        Polygon on;                      // the part of the sole above the triangle
        btScalar lowest = 0;             // height of the lowest point of the sole
        btScalar depth = BT_LARGE_FLOAT; // how deep the lowest point of `on` is in the ground
    };
    struct Contact {
        btVector3 place, normal; // the position is on the body
        btScalar height;
    };
    class EdgeFilter;

    const Sole &FindSoleOn(const btVector3 &normal);
    Landing Land(const Triangle &triangle, const btVector3 &normal);
    bool Stand(Triangle &triangle);
    bool HasStoodOn(const Triangle &triangle) const;
    btScalar FindWayOut(const Triangle &triangle) const;
    bool RaiseKnown(Few<Contact> &contacts, const Contact &contact) const;
    void AddFoot(const Contact &foot, size_t soleSize);
    void AddCut(const Contact &cut);
    void TouchEdges(Triangle &triangle);
    void Touch(const btCollisionObjectWrapper &other, const btVector3 &under = {0, 0, 0});
    void Add(const Contact &contact, PairManifolds::Part part);
    void Foresee(const Contact &contact, PairManifolds::Part part);
    btVector3 GetWay(const btVector3 &place) const { return way_ + turn_.cross(place - pose_.getOrigin()); }
    void Choose(const btVector3 &normal, PairManifolds::Part part) const {
        result_.setPersistentManifold(&manifolds_.On(normal, part));
    }
    bool IsOnGround(const btVector3 &place) const;
    void VisitBox(const btVector3 &half);
    bool IsSame(const btVector3 &a, const btVector3 &b) const { return a.distance2(b) <= same_ * same_; }
    static bool IsOneSide(const Contact &a, const Contact &b) { return a.normal.dot(b.normal) >= kOnePlane; }

    const btCollisionObjectWrapper &body_, &mesh_;
    const btConvexShape &shape_;
    const btDispatcherInfo &info_;
    btDispatcher &dispatcher_;
    btManifoldResult &result_;
    PairManifolds &manifolds_;
    const btTransform pose_;
    const btScalar slack_, same_, sunk_; // anything closer than slack_ touches
    btVector3 way_, turn_;               // motion of the body relative to the mesh in this substep
    btVector3 min_, max_;                // bounds of the body during the substep
    btVector3 half_;                     // half extents of the body along its own axes
    Sole sole_;                          // the last one, because adjacent triangles often have the same normal
    Few<Contact> feet_, cuts_;           // contacts at corners of soles, and where triangle edges cut soles
    btScalar leastWorth_ = 0;            // of the cuts, once there is no room for more
    Few<Triangle> edges_;                // triangles that it does not stand on, but may touch at an edge
    bool isWhole_ = false;               // it stands on all corners of a sole
};

Meeting::Meeting(const btCollisionObjectWrapper &body, const btCollisionObjectWrapper &mesh,
                 const btDispatcherInfo &info, btDispatcher &dispatcher, btManifoldResult &result,
                 PairManifolds &manifolds)
    : body_(body), mesh_(mesh), shape_(static_cast<const btConvexShape &>(*body.getCollisionShape())), info_(info),
      dispatcher_(dispatcher), result_(result), manifolds_(manifolds),
      pose_(mesh.getWorldTransform().inverseTimes(body.getWorldTransform())),
      slack_(manifolds.GetAny().getContactBreakingThreshold()), same_(kSame * slack_), sunk_(kSunk * slack_) {
    const btVector3 &middle = body.getWorldTransform().getOrigin();
    const btMatrix3x3 &space = mesh.getWorldTransform().getBasis();
    const Motion own = GetMotionOf(*body.getCollisionObject(), middle, info.m_timeStep),
                 its = GetMotionOf(*mesh.getCollisionObject(), middle, info.m_timeStep);
    way_ = (own.way - its.way) * space;
    turn_ = (own.turn - its.turn) * space;

    btVector3 lower;
    shape_.getAabb(btTransform::getIdentity(), lower, half_);
    shape_.getAabb(pose_, min_, max_);
    const btVector3 slack(slack_, slack_, slack_), none(0, 0, 0);
    btVector3 back = way_, forth = way_;
    back.setMin(none), forth.setMax(none);
    min_ += back - slack;
    max_ += forth + slack;
}

void Meeting::Find() {
    const btCollisionShape &ground = *mesh_.getCollisionShape();
    if (ground.isConcave())
        static_cast<const btConcaveShape &>(ground).processAllTriangles(this, min_, max_);
    else
        VisitBox(static_cast<const btBoxShape &>(ground).getHalfExtentsWithMargin());
    for (Triangle &triangle : edges_)
        if (!Stand(triangle)) TouchEdges(triangle);
    // If contacts on one side are closer together than the slack, Bullet keeps only the last one. So move the deepest
    // behind the others, for example for a corner on a ramp that rises from the floor. Keep the order of all others, or
    // a pole that leans against a wall rolls off.
    for (auto foot = feet_.begin(); foot != feet_.end(); ++foot)
        for (auto other = feet_.begin(); other != foot; ++other)
            if (other->height < foot->height && other->place.distance(foot->place) < slack_) std::swap(*other, *foot);
    // If the body stands on all corners of a sole, keep only the cuts that reach deeper into it than these corners.
    const auto isLevel = [&](const Contact &cut) {
        return std::ranges::any_of(
            feet_, [&](const Contact &foot) { return IsOneSide(foot, cut) && cut.height >= foot.height - same_; });
    };
    if (isWhole_) cuts_.erase(std::ranges::remove_if(cuts_, isLevel).begin(), cuts_.end());
    const auto forEach = [&](bool isTouching, auto visit) {
        for (const Contact &cut : cuts_)
            if ((cut.height <= slack_) == isTouching) visit(cut, PairManifolds::Part::Bumps);
        for (const Contact &foot : feet_)
            if ((foot.height <= slack_) == isTouching) visit(foot, PairManifolds::Part::Corners);
    };
    forEach(true, [&](const Contact &contact, PairManifolds::Part part) { Add(contact, part); });
    manifolds_.ForEach([&](btPersistentManifold &contacts) {
        result_.setPersistentManifold(&contacts);
        result_.refreshContactPoints();
    });
    forEach(false, [&](const Contact &contact, PairManifolds::Part part) { Foresee(contact, part); });
}

// Whether a position is no higher than the ground under one of the body's corners.
bool Meeting::IsOnGround(const btVector3 &place) const {
    return std::ranges::any_of(
        feet_, [&](const Contact &foot) { return foot.normal.dot(place - foot.place) + foot.height <= same_; });
}

// Passes on the triangles of those sides of the box that face the body.
void Meeting::VisitBox(const btVector3 &half) {
    bool isInside = true;
    for (int axis = 0; axis < 3; ++axis) {
        const btScalar height = pose_.getOrigin()[axis];
        if (std::abs(height) <= half[axis]) continue;
        isInside = false;
        btVector3 corner = half;
        corner[axis] = std::copysign(half[axis], height);
        btVector3 side[4];
        for (int i = 0; i < 4; ++i) {
            const int turned = (axis + 1 + i % 2) % 3;
            corner[turned] = -corner[turned];
            side[i] = corner;
        }
        if (height < 0) std::swap(side[1], side[3]); // so that the triangles face outwards
        btVector3 one[] = {side[0], side[1], side[2]}, other[] = {side[0], side[2], side[3]};
        processTriangle(one, 0, 0);
        processTriangle(other, 0, 0);
    }
    if (isInside) Touch(mesh_);
}

const Meeting::Sole &Meeting::FindSoleOn(const btVector3 &normal) {
    if (sole_.normal.distance2(normal) <= kOneWay) return sole_;
    sole_ = {.normal = normal};
    for (const btVector3 &point : FindSole(shape_, -normal * pose_.getBasis())) {
        sole_.places.push_back(pose_(point));
        sole_.fall = std::max(sole_.fall, -normal.dot(GetWay(sole_.places.back())));
    }
    return sole_;
}

void Meeting::processTriangle(btVector3 *corners, int, int) {
    if (!TestTriangleAgainstAabb2(corners, min_, max_)) return;
    const btVector3 across = (corners[1] - corners[0]).cross(corners[2] - corners[0]);
    if (!(across.length() > SIMD_EPSILON)) return;
    Triangle triangle = {{corners[0], corners[1], corners[2]}, across.normalized()};
    for (int i = 0; i < 3; ++i)
        triangle.inwards[i] = triangle.front.cross(corners[(i + 1) % 3] - corners[i]).normalized();
    if (Stand(triangle)) return;
    if (edges_.size() == edges_.capacity()) return TouchEdges(triangle);
    edges_.push_back(triangle);
}

Meeting::Landing Meeting::Land(const Triangle &triangle, const btVector3 &normal) {
    Landing landing{.sole = FindSoleOn(normal)};
    const auto getLowest = [&](const Polygon &places) {
        btScalar lowest = BT_LARGE_FLOAT;
        for (const btVector3 &place : places) lowest = std::min(lowest, normal.dot(place - triangle.corners[0]));
        return lowest;
    };
    landing.lowest = getLowest(landing.sole.places);
    if (landing.lowest > slack_ + landing.sole.fall) return landing;
    landing.on = landing.sole.places;
    for (int i = 0; i < 3; ++i) landing.on = Clip(landing.on, triangle.corners[i], triangle.inwards[i], same_);
    if (!landing.on.empty()) landing.depth = -getLowest(landing.on);
    return landing;
}

// Adds the contacts of the body with the triangle's surface. Returns false if the body may still touch an edge.
bool Meeting::Stand(Triangle &triangle) {
    const auto &corners = triangle.corners;
    const btScalar wayOut = FindWayOut(triangle);
    if (wayOut <= sunk_) return true; // beside it, or above
    const bool isBehind = triangle.front.dot(pose_.getOrigin() - corners[0]) < 0 && !HasStoodOn(triangle);
    Landing landing = Land(triangle, isBehind ? -triangle.front : triangle.front);
    if (landing.lowest > slack_ + landing.sole.fall) return true;
    // The middle of a large box that lies on a bump may be below the bump's sides.
    if (isBehind)
        if (const Landing other = Land(triangle, triangle.front); other.depth < landing.depth) landing = other;

    const auto &[normal, sole, fall] = landing.sole;
    if (landing.depth > wayOut) {
        // The sole of a barrel is round, and larger than the polygon between its four corners.
        const bool isFlat = sole.size() > 2;
        if (-landing.lowest <= (isFlat ? wayOut : sunk_)) triangle.under = normal;
        return false;
    }
    for (const btVector3 &place : landing.on) {
        const Contact contact = {place, normal, normal.dot(place - corners[0])};
        if (contact.height > slack_ + fall) continue;
        if (std::ranges::any_of(sole, [&](const btVector3 &own) { return IsSame(own, place); }))
            AddFoot(contact, sole.size());
        else
            AddCut(contact);
    }
    return true;
}

// Whether the body stood on this side of the triangle in the last substep. A script may move the ground so far at once
// that the center of the body ends up behind it.
bool Meeting::HasStoodOn(const Triangle &triangle) const {
    bool hasStood = false;
    const btVector3 normal = mesh_.getWorldTransform().getBasis() * triangle.front;
    manifolds_.ForEach([&](const btPersistentManifold &contacts) {
        for (int i = 0; i < contacts.getNumContacts(); ++i) {
            const btManifoldPoint &point = contacts.getContactPoint(i);
            hasStood |= point.m_normalWorldOnB.dot(normal) >= kOnePlane &&
                        std::abs(triangle.front.dot(point.m_localPointB - triangle.corners[0])) <= slack_;
        }
    });
    return hasStood;
}

// Returns how far the body has to move at least to get off the triangle, past its edges. It cannot move into the ground
// that it stands on, unless it is already off the triangle in that direction, as between two walls that it just fits
// between. To get off a side that is hidden between two tiles, it only has to move up by as much as it has sunk in:
// such a side stops nothing.
btScalar Meeting::FindWayOut(const Triangle &triangle) const {
    const auto &[a, b, c] = triangle.corners;
    btScalar least = BT_LARGE_FLOAT;
    const auto tryWay = [&](const btVector3 &way, btScalar reach) {
        const btScalar length = std::max({way.dot(a), way.dot(b), way.dot(c)}) - way.dot(pose_.getOrigin()) + reach;
        const auto isBarred = [&](const Contact &foot) { return length > sunk_ && foot.normal.dot(way) < -kAlong; };
        if (length < least && std::abs(triangle.front.dot(way)) <= kAlong && std::ranges::none_of(feet_, isBarred))
            least = length;
    };
    for (int i = 0; i < 3; ++i) {
        const btVector3 own = triangle.inwards[i] * pose_.getBasis(), axis = pose_.getBasis().getColumn(i);
        tryWay(-triangle.inwards[i], own.dot(shape_.localGetSupportingVertex(own)));
        tryWay(axis, half_[i]);
        tryWay(-axis, half_[i]);
    }
    return least;
}

// If the body already has a contact at this position and on this side, updates its height and returns true. If there
// are two surfaces below each other, such as both sides of a tile, the upper one carries the body.
bool Meeting::RaiseKnown(Few<Contact> &contacts, const Contact &contact) const {
    const auto known = std::ranges::find_if(contacts, [&](const Contact &other) {
        return IsOneSide(other, contact) && IsSame(other.place, contact.place);
    });
    if (known == contacts.end()) return false;
    known->height = std::min(known->height, contact.height);
    return true;
}

void Meeting::AddFoot(const Contact &foot, size_t soleSize) {
    if (RaiseKnown(feet_, foot) || feet_.size() == feet_.capacity()) return;
    feet_.push_back(foot);
    const auto isBeside = [&](const Contact &other) { return IsOneSide(other, foot); };
    isWhole_ |= size_t(std::ranges::count_if(feet_, isBeside)) >= soleSize;
}

// If there are too many cuts, keeps the deepest ones, and then those furthest from the center of the body.
void Meeting::AddCut(const Contact &cut) {
    const auto getWorth = [&](const Contact &known) {
        return known.height < -same_ ? BT_LARGE_FLOAT * (1 - known.height) : known.place.distance2(pose_.getOrigin());
    };
    const btScalar worth = getWorth(cut);
    if (cuts_.size() == cuts_.capacity() && worth <= leastWorth_) return;
    if (RaiseKnown(cuts_, cut)) return; // triangles share their corners
    if (cuts_.size() < cuts_.capacity())
        cuts_.push_back(cut);
    else
        *std::ranges::min_element(cuts_, {}, getWorth) = cut;
    if (cuts_.size() == cuts_.capacity()) leastWorth_ = getWorth(*std::ranges::min_element(cuts_, {}, getWorth));
}

void Meeting::Add(const Contact &contact, PairManifolds::Part part) {
    const btTransform &space = mesh_.getWorldTransform();
    Choose(space.getBasis() * contact.normal, part);
    result_.addContactPoint(space.getBasis() * contact.normal, space(contact.place - contact.normal * contact.height),
                            contact.height);
}

// Adds a contact that the body only reaches during this substep. addContactPoint would reject it as too far away.
// Bullet slows the body down so that it just gets there.
void Meeting::Foresee(const Contact &contact, PairManifolds::Part part) {
    const btCollisionObject &body = *body_.getCollisionObject(), &mesh = *mesh_.getCollisionObject();
    const btTransform &space = mesh_.getWorldTransform();
    const btVector3 place = space(contact.place), met = space(contact.place - contact.normal * contact.height);
    btManifoldPoint point(body.getWorldTransform().invXform(place), mesh.getWorldTransform().invXform(met),
                          space.getBasis() * contact.normal, contact.height);
    point.m_positionWorldOnA = place;
    point.m_positionWorldOnB = met;
    point.m_combinedFriction = btManifoldResult::calculateCombinedFriction(&body, &mesh);
    btPlaneSpace1(point.m_normalWorldOnB, point.m_lateralFrictionDir1, point.m_lateralFrictionDir2);
    manifolds_.On(point.m_normalWorldOnB, part).addManifoldPoint(point, true);
}

// Passes on the contacts that Bullet finds, except those no higher than the ground under the body: these are seams
// between triangles, not obstacles.
class Meeting::EdgeFilter final : public btManifoldResult {
public:
    EdgeFilter(const Meeting &meeting, const btCollisionObjectWrapper &other, const btVector3 &under)
        : btManifoldResult(&meeting.body_, &other), meeting_(meeting),
          under_(meeting.mesh_.getWorldTransform().getBasis() * under) {
        setPersistentManifold(&meeting.manifolds_.GetAny());
    }
    void addContactPoint(const btVector3 &normal, const btVector3 &place, btScalar distance) override {
        if (meeting_.IsOnGround(meeting_.mesh_.getWorldTransform().invXform(place))) return;
        // A triangle under the body may carry it, but must not push it sideways.
        const btVector3 &side = under_.isZero() ? normal : under_;
        meeting_.Choose(side, PairManifolds::Part::Corners);
        meeting_.result_.addContactPoint(side, place, distance * side.dot(normal));
    }

private:
    const Meeting &meeting_;
    const btVector3 under_;
};

void Meeting::TouchEdges(Triangle &triangle) {
    btTriangleShape shape(triangle.corners[0], triangle.corners[1], triangle.corners[2]);
    shape.setMargin(0);
    const btCollisionObjectWrapper wrapper(&mesh_, &shape, mesh_.getCollisionObject(), mesh_.getWorldTransform(), -1,
                                           -1);
    Touch(wrapper, triangle.under);
}

void Meeting::Touch(const btCollisionObjectWrapper &other, const btVector3 &under) {
    EdgeFilter points(*this, other, under);
    btCollisionAlgorithm *algorithm =
        dispatcher_.findAlgorithm(&body_, &other, &manifolds_.GetAny(), BT_CLOSEST_POINT_ALGORITHMS);
    algorithm->processCollision(&body_, &other, info_, &points);
    algorithm->~btCollisionAlgorithm();
    dispatcher_.freeCollisionAlgorithm(algorithm);
}

class Algorithm final : public btActivatingCollisionAlgorithm {
public:
    Algorithm(const btCollisionAlgorithmConstructionInfo &info, const btCollisionObjectWrapper *first,
              const btCollisionObjectWrapper *second, bool isMeshFirst)
        : btActivatingCollisionAlgorithm(info, first, second), isMeshFirst_(isMeshFirst),
          manifolds_(*m_dispatcher, *(isMeshFirst ? second : first)->getCollisionObject(),
                     *(isMeshFirst ? first : second)->getCollisionObject()) {}

    void processCollision(const btCollisionObjectWrapper *body, const btCollisionObjectWrapper *mesh,
                          const btDispatcherInfo &info, btManifoldResult *result) override {
        if (isMeshFirst_) std::swap(body, mesh);
        Meeting(*body, *mesh, info, *m_dispatcher, *result, manifolds_).Find();
    }
    btScalar calculateTimeOfImpact(btCollisionObject *, btCollisionObject *, const btDispatcherInfo &,
                                   btManifoldResult *) override {
        return 1;
    }
    void getAllContactManifolds(btManifoldArray &all) override {
        manifolds_.ForEach([&](btPersistentManifold &contacts) { all.push_back(&contacts); });
    }

private:
    const bool isMeshFirst_;
    PairManifolds manifolds_;
};
static_assert(sizeof(Algorithm) <= sizeof(btCompoundCollisionAlgorithm), "Bullet's pool has room for its own");

} // namespace

btCollisionAlgorithm *MeshContacts::Maker::CreateCollisionAlgorithm(btCollisionAlgorithmConstructionInfo &info,
                                                                    const btCollisionObjectWrapper *a,
                                                                    const btCollisionObjectWrapper *b) {
    return new (info.m_dispatcher1->allocateCollisionAlgorithm(sizeof(Algorithm))) Algorithm(info, a, b, m_swapped);
}

MeshContacts::MeshContacts(btCollisionDispatcher &dispatcher) {
    const auto take = [&](int body, int ground) {
        dispatcher.registerCollisionCreateFunc(body, ground, &bodyFirst_);
        dispatcher.registerCollisionCreateFunc(ground, body, &meshFirst_);
    };
    for (const int ground : {TRIANGLE_MESH_SHAPE_PROXYTYPE, FAST_CONCAVE_MESH_PROXYTYPE})
        for (const int body :
             {BOX_SHAPE_PROXYTYPE, SPHERE_SHAPE_PROXYTYPE, CAPSULE_SHAPE_PROXYTYPE, CYLINDER_SHAPE_PROXYTYPE})
            take(body, ground);
    for (const int body : {CAPSULE_SHAPE_PROXYTYPE, CYLINDER_SHAPE_PROXYTYPE}) take(body, BOX_SHAPE_PROXYTYPE);
}

} // namespace kivo::collision
