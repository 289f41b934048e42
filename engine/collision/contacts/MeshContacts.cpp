#include "engine/collision/contacts/MeshContacts.h"

#include "engine/collision/contacts/PairManifolds.h"
#include "engine/collision/contacts/SupportFeature.h"

#include <BulletCollision/CollisionDispatch/btActivatingCollisionAlgorithm.h>
#include <BulletCollision/CollisionDispatch/btCollisionObjectWrapper.h>
#include <BulletCollision/CollisionDispatch/btCompoundCollisionAlgorithm.h>
#include <BulletCollision/CollisionDispatch/btManifoldResult.h>
#include <BulletCollision/CollisionShapes/btTriangleShape.h>
#include <LinearMath/btAabbUtil2.h>
#include <btBulletDynamicsCommon.h>

#include <algorithm>

// Everything is in the mesh's space, unless stated otherwise. Hot path.
namespace kivo::collision {

namespace {

template <class T>
using Few = boost::container::static_vector<T, 32>;

constexpr btScalar kSame = 0.05f;              // times the slack: points closer than this count as one
constexpr btScalar kAllowedPenetration = 0.1f; // times the slack: how deep a body may lie in its ground
constexpr btScalar kAlong = 0.7f;        // cosine to a normal; directions with a smaller one run along the surface
constexpr btScalar kOnePlane = 0.99f;    // cosine between two normals that count as equal
constexpr btScalar kSameNormal = 1e-10f; // squared distance between two normals for which a feature can be reused

struct Motion {
    btVector3 linear = {0, 0, 0}, angular = {0, 0, 0};
};

// Returns how far an object moves in `seconds`, at a position in the world. Includes the forces on it, because Bullet
// applies them only after it has found the contacts.
Motion GetMotionOf(const btCollisionObject &object, const btVector3 &position, btScalar seconds) {
    const btRigidBody *body = btRigidBody::upcast(&object);
    if (!body || body->isStaticObject()) return {};
    const btVector3 velocity = body->getVelocityInLocalPoint(position - body->getWorldTransform().getOrigin());
    return {(velocity + body->getTotalForce() * (body->getInvMass() * seconds)) * seconds,
            body->getAngularVelocity() * seconds};
}

// Finds the contacts of one body and one mesh, in one substep.
class ContactFinder final : public btTriangleCallback {
public:
    ContactFinder(const btCollisionObjectWrapper &body, const btCollisionObjectWrapper &mesh,
                  const btDispatcherInfo &info, btDispatcher &dispatcher, btManifoldResult &result,
                  PairManifolds &manifolds);

    void Find();
    void processTriangle(btVector3 *corners, int, int) override;

private:
    struct Triangle {
        btVector3 corners[3], front, inwards[3]; // `front` is the normal, `inwards` points inside from an edge
        btVector3 under = {0, 0, 0};             // the normal, if all of the body is on that side
    };
    // The face, edge, or corner of the body that comes down first on ground with this normal.
    struct SupportFeature {
        btVector3 normal = {0, 0, 0};
        Polygon places;
        btScalar fall = 0; // how far the fastest of these points comes down in the substep
    };
    // How the body lies on one side of a triangle.
    struct Overlap {
        SupportFeature feature;
        Polygon on;                      // the part of the feature above the triangle
        btScalar lowest = 0;             // height of the lowest point of the feature
        btScalar depth = BT_LARGE_FLOAT; // how deep the lowest point of `on` is in the ground
    };
    struct Contact {
        btVector3 position, normal; // the position is on the body
        btScalar height;
    };
    class EdgeFilter;

    const SupportFeature &GetSupportFeature(const btVector3 &normal);
    Overlap FindOverlap(const Triangle &triangle, const btVector3 &normal);
    bool AddSurfaceContacts(Triangle &triangle);
    bool WasInContact(const Triangle &triangle) const;
    btScalar FindSeparation(const Triangle &triangle) const;
    bool MergeWithKnown(Few<Contact> &contacts, const Contact &contact) const;
    void AddCornerContact(const Contact &corner, size_t featureSize);
    void AddCutContact(const Contact &cut);
    void AddEdgeContacts(Triangle &triangle);
    void AddClosestPoints(const btCollisionObjectWrapper &other, const btVector3 &under = {0, 0, 0});
    void Add(const Contact &contact, PairManifolds::Part part);
    void AddSpeculativeContact(const Contact &contact, PairManifolds::Part part);
    btVector3 GetMotionAt(const btVector3 &position) const {
        return linearMotion_ + angularMotion_.cross(position - pose_.getOrigin());
    }
    void Choose(const btVector3 &normal, PairManifolds::Part part) const {
        result_.setPersistentManifold(&manifolds_.On(normal, part));
    }
    bool IsOnGround(const btVector3 &position) const;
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
    const btScalar slack_, same_, allowedPenetration_; // anything closer than slack_ touches
    btVector3 linearMotion_, angularMotion_;           // motion of the body relative to the mesh in this substep
    btVector3 min_, max_;                              // bounds of the body during the substep
    btVector3 half_;                                   // half extents of the body along its own axes
    SupportFeature feature_; // the last one, because adjacent triangles often have the same normal
    // Contacts at corners of features, and where triangle edges cut features.
    Few<Contact> cornerContacts_, cutContacts_;
    btScalar minCutPriority_ = 0; // of the cuts, once there is no room for more
    Few<Triangle> edges_;         // triangles that it does not stand on, but may touch at an edge
    bool isWhole_ = false;        // it stands on all corners of a feature
};

ContactFinder::ContactFinder(const btCollisionObjectWrapper &body, const btCollisionObjectWrapper &mesh,
                             const btDispatcherInfo &info, btDispatcher &dispatcher, btManifoldResult &result,
                             PairManifolds &manifolds)
    : body_(body), mesh_(mesh), shape_(static_cast<const btConvexShape &>(*body.getCollisionShape())), info_(info),
      dispatcher_(dispatcher), result_(result), manifolds_(manifolds),
      pose_(mesh.getWorldTransform().inverseTimes(body.getWorldTransform())),
      slack_(manifolds.GetAny().getContactBreakingThreshold()), same_(kSame * slack_),
      allowedPenetration_(kAllowedPenetration * slack_) {
    const btVector3 &middle = body.getWorldTransform().getOrigin();
    const btMatrix3x3 &space = mesh.getWorldTransform().getBasis();
    const Motion own = GetMotionOf(*body.getCollisionObject(), middle, info.m_timeStep),
                 its = GetMotionOf(*mesh.getCollisionObject(), middle, info.m_timeStep);
    linearMotion_ = (own.linear - its.linear) * space;
    angularMotion_ = (own.angular - its.angular) * space;

    btVector3 lower;
    shape_.getAabb(btTransform::getIdentity(), lower, half_);
    shape_.getAabb(pose_, min_, max_);
    const btVector3 slack(slack_, slack_, slack_), none(0, 0, 0);
    btVector3 back = linearMotion_, forth = linearMotion_;
    back.setMin(none), forth.setMax(none);
    min_ += back - slack;
    max_ += forth + slack;
}

void ContactFinder::Find() {
    const btCollisionShape &ground = *mesh_.getCollisionShape();
    if (ground.isConcave())
        static_cast<const btConcaveShape &>(ground).processAllTriangles(this, min_, max_);
    else
        VisitBox(static_cast<const btBoxShape &>(ground).getHalfExtentsWithMargin());
    for (Triangle &triangle : edges_)
        if (!AddSurfaceContacts(triangle)) AddEdgeContacts(triangle);
    // If contacts on one side are closer together than the slack, Bullet keeps only the last one. So move the deepest
    // behind the others, for example for a corner on a ramp that rises from the floor. Keep the order of all others, or
    // a pole that leans against a wall rolls off.
    for (auto corner = cornerContacts_.begin(); corner != cornerContacts_.end(); ++corner)
        for (auto other = cornerContacts_.begin(); other != corner; ++other)
            if (other->height < corner->height && other->position.distance(corner->position) < slack_)
                std::swap(*other, *corner);
    // If the body stands on all corners of a feature, keep only the cuts that reach deeper into it than these corners.
    const auto isLevel = [&](const Contact &cut) {
        return std::ranges::any_of(cornerContacts_, [&](const Contact &corner) {
            return IsOneSide(corner, cut) && cut.height >= corner.height - same_;
        });
    };
    if (isWhole_) cutContacts_.erase(std::ranges::remove_if(cutContacts_, isLevel).begin(), cutContacts_.end());
    const auto forEach = [&](bool isTouching, auto visit) {
        for (const Contact &cut : cutContacts_)
            if ((cut.height <= slack_) == isTouching) visit(cut, PairManifolds::Part::Bumps);
        for (const Contact &corner : cornerContacts_)
            if ((corner.height <= slack_) == isTouching) visit(corner, PairManifolds::Part::Corners);
    };
    forEach(true, [&](const Contact &contact, PairManifolds::Part part) { Add(contact, part); });
    manifolds_.ForEach([&](btPersistentManifold &contacts) {
        result_.setPersistentManifold(&contacts);
        result_.refreshContactPoints();
    });
    forEach(false, [&](const Contact &contact, PairManifolds::Part part) { AddSpeculativeContact(contact, part); });
}

// Whether a position is no higher than the ground under one of the body's corners.
bool ContactFinder::IsOnGround(const btVector3 &position) const {
    return std::ranges::any_of(cornerContacts_, [&](const Contact &corner) {
        return corner.normal.dot(position - corner.position) + corner.height <= same_;
    });
}

// Passes on the triangles of those sides of the box that face the body.
void ContactFinder::VisitBox(const btVector3 &half) {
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
    if (isInside) AddClosestPoints(mesh_);
}

const ContactFinder::SupportFeature &ContactFinder::GetSupportFeature(const btVector3 &normal) {
    if (feature_.normal.distance2(normal) <= kSameNormal) return feature_;
    feature_ = {.normal = normal};
    for (const btVector3 &point : FindSupportFeature(shape_, -normal * pose_.getBasis())) {
        feature_.places.push_back(pose_(point));
        feature_.fall = std::max(feature_.fall, -normal.dot(GetMotionAt(feature_.places.back())));
    }
    return feature_;
}

void ContactFinder::processTriangle(btVector3 *corners, int, int) {
    if (!TestTriangleAgainstAabb2(corners, min_, max_)) return;
    const btVector3 across = (corners[1] - corners[0]).cross(corners[2] - corners[0]);
    if (!(across.length() > SIMD_EPSILON)) return;
    Triangle triangle = {{corners[0], corners[1], corners[2]}, across.normalized()};
    for (int i = 0; i < 3; ++i)
        triangle.inwards[i] = triangle.front.cross(corners[(i + 1) % 3] - corners[i]).normalized();
    if (AddSurfaceContacts(triangle)) return;
    if (edges_.size() == edges_.capacity()) return AddEdgeContacts(triangle);
    edges_.push_back(triangle);
}

ContactFinder::Overlap ContactFinder::FindOverlap(const Triangle &triangle, const btVector3 &normal) {
    Overlap overlap{.feature = GetSupportFeature(normal)};
    const auto getLowest = [&](const Polygon &places) {
        btScalar lowest = BT_LARGE_FLOAT;
        for (const btVector3 &position : places) lowest = std::min(lowest, normal.dot(position - triangle.corners[0]));
        return lowest;
    };
    overlap.lowest = getLowest(overlap.feature.places);
    if (overlap.lowest > slack_ + overlap.feature.fall) return overlap;
    overlap.on = overlap.feature.places;
    for (int i = 0; i < 3; ++i) overlap.on = Clip(overlap.on, triangle.corners[i], triangle.inwards[i], same_);
    if (!overlap.on.empty()) overlap.depth = -getLowest(overlap.on);
    return overlap;
}

// Adds the contacts of the body with the triangle's surface. Returns false if the body may still touch an edge.
bool ContactFinder::AddSurfaceContacts(Triangle &triangle) {
    const auto &corners = triangle.corners;
    const btScalar separation = FindSeparation(triangle);
    if (separation <= allowedPenetration_) return true; // beside it, or above
    const bool isBehind = triangle.front.dot(pose_.getOrigin() - corners[0]) < 0 && !WasInContact(triangle);
    Overlap overlap = FindOverlap(triangle, isBehind ? -triangle.front : triangle.front);
    if (overlap.lowest > slack_ + overlap.feature.fall) return true;
    // The middle of a large box that lies on a bump may be below the bump's sides.
    if (isBehind)
        if (const Overlap other = FindOverlap(triangle, triangle.front); other.depth < overlap.depth) overlap = other;

    const auto &[normal, feature, fall] = overlap.feature;
    if (overlap.depth > separation) {
        // The feature of a barrel is round, and larger than the polygon between its four corners.
        const bool isFlat = feature.size() > 2;
        if (-overlap.lowest <= (isFlat ? separation : allowedPenetration_)) triangle.under = normal;
        return false;
    }
    for (const btVector3 &position : overlap.on) {
        const Contact contact = {position, normal, normal.dot(position - corners[0])};
        if (contact.height > slack_ + fall) continue;
        if (std::ranges::any_of(feature, [&](const btVector3 &own) { return IsSame(own, position); }))
            AddCornerContact(contact, feature.size());
        else
            AddCutContact(contact);
    }
    return true;
}

// Whether the body stood on this side of the triangle in the last substep. A script may move the ground so far at once
// that the center of the body ends up behind it.
bool ContactFinder::WasInContact(const Triangle &triangle) const {
    bool wasInContact = false;
    const btVector3 normal = mesh_.getWorldTransform().getBasis() * triangle.front;
    manifolds_.ForEach([&](const btPersistentManifold &contacts) {
        for (int i = 0; i < contacts.getNumContacts(); ++i) {
            const btManifoldPoint &point = contacts.getContactPoint(i);
            wasInContact |= point.m_normalWorldOnB.dot(normal) >= kOnePlane &&
                            std::abs(triangle.front.dot(point.m_localPointB - triangle.corners[0])) <= slack_;
        }
    });
    return wasInContact;
}

// Returns how far the body has to move at least to get off the triangle, past its edges. It cannot move into the ground
// that it stands on, unless it is already off the triangle in that direction, as between two walls that it just fits
// between. To get off a side that is hidden between two tiles, it only has to move up by as much as it has sunk in:
// such a side stops nothing.
btScalar ContactFinder::FindSeparation(const Triangle &triangle) const {
    const auto &[a, b, c] = triangle.corners;
    btScalar least = BT_LARGE_FLOAT;
    const auto tryDirection = [&](const btVector3 &direction, btScalar reach) {
        const btScalar length =
            std::max({direction.dot(a), direction.dot(b), direction.dot(c)}) - direction.dot(pose_.getOrigin()) + reach;
        const auto isBlocked = [&](const Contact &corner) {
            return length > allowedPenetration_ && corner.normal.dot(direction) < -kAlong;
        };
        if (length < least && std::abs(triangle.front.dot(direction)) <= kAlong &&
            std::ranges::none_of(cornerContacts_, isBlocked))
            least = length;
    };
    for (int i = 0; i < 3; ++i) {
        const btVector3 own = triangle.inwards[i] * pose_.getBasis(), axis = pose_.getBasis().getColumn(i);
        tryDirection(-triangle.inwards[i], own.dot(shape_.localGetSupportingVertex(own)));
        tryDirection(axis, half_[i]);
        tryDirection(-axis, half_[i]);
    }
    return least;
}

// If the body already has a contact at this position and on this side, updates its height and returns true. If there
// are two surfaces below each other, such as both sides of a tile, the upper one carries the body.
bool ContactFinder::MergeWithKnown(Few<Contact> &contacts, const Contact &contact) const {
    const auto known = std::ranges::find_if(contacts, [&](const Contact &other) {
        return IsOneSide(other, contact) && IsSame(other.position, contact.position);
    });
    if (known == contacts.end()) return false;
    known->height = std::min(known->height, contact.height);
    return true;
}

void ContactFinder::AddCornerContact(const Contact &corner, size_t featureSize) {
    if (MergeWithKnown(cornerContacts_, corner) || cornerContacts_.size() == cornerContacts_.capacity()) return;
    cornerContacts_.push_back(corner);
    const auto isBeside = [&](const Contact &other) { return IsOneSide(other, corner); };
    isWhole_ |= size_t(std::ranges::count_if(cornerContacts_, isBeside)) >= featureSize;
}

// If there are too many cuts, keeps the deepest ones, and then those furthest from the center of the body.
void ContactFinder::AddCutContact(const Contact &cut) {
    const auto getPriority = [&](const Contact &known) {
        return known.height < -same_ ? BT_LARGE_FLOAT * (1 - known.height)
                                     : known.position.distance2(pose_.getOrigin());
    };
    const btScalar priority = getPriority(cut);
    if (cutContacts_.size() == cutContacts_.capacity() && priority <= minCutPriority_) return;
    if (MergeWithKnown(cutContacts_, cut)) return; // triangles share their corners
    if (cutContacts_.size() < cutContacts_.capacity())
        cutContacts_.push_back(cut);
    else
        *std::ranges::min_element(cutContacts_, {}, getPriority) = cut;
    if (cutContacts_.size() == cutContacts_.capacity())
        minCutPriority_ = getPriority(*std::ranges::min_element(cutContacts_, {}, getPriority));
}

void ContactFinder::Add(const Contact &contact, PairManifolds::Part part) {
    const btTransform &space = mesh_.getWorldTransform();
    Choose(space.getBasis() * contact.normal, part);
    result_.addContactPoint(space.getBasis() * contact.normal,
                            space(contact.position - contact.normal * contact.height), contact.height);
}

// Adds a contact that the body only reaches during this substep. addContactPoint would reject it as too far away.
// Bullet slows the body down so that it just gets there.
void ContactFinder::AddSpeculativeContact(const Contact &contact, PairManifolds::Part part) {
    const btCollisionObject &body = *body_.getCollisionObject(), &mesh = *mesh_.getCollisionObject();
    const btTransform &space = mesh_.getWorldTransform();
    const btVector3 position = space(contact.position), met = space(contact.position - contact.normal * contact.height);
    btManifoldPoint point(body.getWorldTransform().invXform(position), mesh.getWorldTransform().invXform(met),
                          space.getBasis() * contact.normal, contact.height);
    point.m_positionWorldOnA = position;
    point.m_positionWorldOnB = met;
    point.m_combinedFriction = btManifoldResult::calculateCombinedFriction(&body, &mesh);
    btPlaneSpace1(point.m_normalWorldOnB, point.m_lateralFrictionDir1, point.m_lateralFrictionDir2);
    manifolds_.On(point.m_normalWorldOnB, part).addManifoldPoint(point, true);
}

// Passes on the contacts that Bullet finds, except those no higher than the ground under the body: these are seams
// between triangles, not obstacles.
class ContactFinder::EdgeFilter final : public btManifoldResult {
public:
    EdgeFilter(const ContactFinder &finder, const btCollisionObjectWrapper &other, const btVector3 &under)
        : btManifoldResult(&finder.body_, &other), finder_(finder),
          under_(finder.mesh_.getWorldTransform().getBasis() * under) {
        setPersistentManifold(&finder.manifolds_.GetAny());
    }
    void addContactPoint(const btVector3 &normal, const btVector3 &position, btScalar distance) override {
        if (finder_.IsOnGround(finder_.mesh_.getWorldTransform().invXform(position))) return;
        // A triangle under the body may carry it, but must not push it sideways.
        const btVector3 &side = under_.isZero() ? normal : under_;
        finder_.Choose(side, PairManifolds::Part::Corners);
        finder_.result_.addContactPoint(side, position, distance * side.dot(normal));
    }

private:
    const ContactFinder &finder_;
    const btVector3 under_;
};

void ContactFinder::AddEdgeContacts(Triangle &triangle) {
    btTriangleShape shape(triangle.corners[0], triangle.corners[1], triangle.corners[2]);
    shape.setMargin(0);
    const btCollisionObjectWrapper wrapper(&mesh_, &shape, mesh_.getCollisionObject(), mesh_.getWorldTransform(), -1,
                                           -1);
    AddClosestPoints(wrapper, triangle.under);
}

void ContactFinder::AddClosestPoints(const btCollisionObjectWrapper &other, const btVector3 &under) {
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
        ContactFinder(*body, *mesh, info, *m_dispatcher, *result, manifolds_).Find();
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
