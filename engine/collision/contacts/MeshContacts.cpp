#include "engine/collision/contacts/MeshContacts.h"

#include "engine/collision/contacts/Sole.h"

#include <BulletCollision/CollisionDispatch/btActivatingCollisionAlgorithm.h>
#include <BulletCollision/CollisionDispatch/btCollisionObjectWrapper.h>
#include <BulletCollision/CollisionDispatch/btManifoldResult.h>
#include <BulletCollision/CollisionShapes/btTriangleShape.h>
#include <LinearMath/btAabbUtil2.h>
#include <btBulletDynamicsCommon.h>

// All in the mesh's space, where no other is named. Hot.
namespace kivo::collision {

namespace {

template <class T>
using Few = boost::container::static_vector<T, 32>;

constexpr btScalar kSame = 0.05f;     // by the slack: places no further apart are one
constexpr btScalar kOnePlane = 0.99f; // the cosine between two normals

// At a place in the world, by the end of the substep. The forces come only after the contacts.
btVector3 GetWayOf(const btCollisionObject &object, const btVector3 &place, btScalar seconds) {
    const btRigidBody *body = btRigidBody::upcast(&object);
    if (!body || body->isStaticObject()) return {0, 0, 0};
    const btVector3 velocity = body->getVelocityInLocalPoint(place - body->getWorldTransform().getOrigin());
    return (velocity + body->getTotalForce() * (body->getInvMass() * seconds)) * seconds;
}

// One body and one mesh, in one substep.
class Meeting final : public btTriangleCallback {
public:
    Meeting(const btCollisionObjectWrapper &body, const btCollisionObjectWrapper &mesh, const btDispatcherInfo &info,
            btDispatcher &dispatcher, btManifoldResult &result);

    void Find();
    void processTriangle(btVector3 *corners, int, int) override;

private:
    struct Triangle {
        btVector3 corners[3], front;
    };
    // How the body stands on one side of a triangle.
    struct Landing {
        btVector3 normal;
        Polygon sole, on; // and what of that is over the triangle
        btScalar lowest = BT_LARGE_FLOAT, depth = 0, fall = 0;
        bool isStanding = false;
    };
    struct Contact {
        btVector3 place, normal; // of the body
        btScalar height;
    };
    class EdgeFilter;

    Landing Land(const Triangle &triangle, const btVector3 &normal) const;
    void AddFoot(const Contact &foot, size_t soleSize);
    void AddCut(const Contact &cut);
    void TouchEdges(Triangle &triangle);
    void Touch(const btCollisionObjectWrapper &other, btManifoldResult &points);
    void Add(const Contact &contact);
    void Foresee(const Contact &contact);
    btVector3 GetWay(const btVector3 &place) const;
    void VisitBox(const btVector3 &half);
    bool IsSame(const btVector3 &a, const btVector3 &b) const { return a.distance2(b) <= same_ * same_; }

    const btCollisionObjectWrapper &body_, &mesh_;
    const btConvexShape &shape_;
    const btDispatcherInfo &info_;
    btDispatcher &dispatcher_;
    btManifoldResult &result_;
    const btTransform pose_;
    const btScalar slack_, same_; // what is nearer than the slack touches
    btVector3 min_, max_;         // of its box, now and by the end of the substep
    Few<Contact> feet_, cuts_;    // of its soles: their own corners, and where the edges of triangles cut them
    Few<Triangle> edges_;         // of triangles that it does not stand on
    bool isWhole_ = false;        // it stands on all corners of a sole
};

Meeting::Meeting(const btCollisionObjectWrapper &body, const btCollisionObjectWrapper &mesh,
                 const btDispatcherInfo &info, btDispatcher &dispatcher, btManifoldResult &result)
    : body_(body), mesh_(mesh), shape_(static_cast<const btConvexShape &>(*body.getCollisionShape())), info_(info),
      dispatcher_(dispatcher), result_(result), pose_(mesh.getWorldTransform().inverseTimes(body.getWorldTransform())),
      slack_(result.getPersistentManifold()->getContactBreakingThreshold()), same_(kSame * slack_) {
    shape_.getAabb(pose_, min_, max_);
    const btVector3 slack(slack_, slack_, slack_), way = GetWay(pose_.getOrigin()), none(0, 0, 0);
    btVector3 back = way, forth = way;
    back.setMin(none), forth.setMax(none);
    min_ += back - slack;
    max_ += forth + slack;
}

btVector3 Meeting::GetWay(const btVector3 &place) const {
    const btTransform &space = mesh_.getWorldTransform();
    const btVector3 there = space(place);
    return (GetWayOf(*body_.getCollisionObject(), there, info_.m_timeStep) -
            GetWayOf(*mesh_.getCollisionObject(), there, info_.m_timeStep)) *
           space.getBasis();
}

void Meeting::Find() {
    const btCollisionShape &ground = *mesh_.getCollisionShape();
    if (ground.isConcave())
        static_cast<const btConcaveShape &>(ground).processAllTriangles(this, min_, max_);
    else
        VisitBox(static_cast<const btBoxShape &>(ground).getHalfExtentsWithMargin());
    for (Triangle &triangle : edges_) TouchEdges(triangle);
    if (isWhole_) cuts_.clear();
    const auto forEach = [&](bool isTouching, auto visit) {
        for (const auto *contacts : {&cuts_, &feet_}) // the corners last: of many, Bullet keeps the later ones
            for (const Contact &contact : *contacts)
                if ((contact.height <= slack_) == isTouching) visit(contact);
    };
    forEach(true, [&](const Contact &contact) { Add(contact); });
    result_.refreshContactPoints();
    forEach(false, [&](const Contact &contact) { Foresee(contact); });
}

// The sides that the body is before.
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
        btVector3 one[] = {side[0], side[1], side[2]}, other[] = {side[0], side[2], side[3]};
        processTriangle(one, 0, 0);
        processTriangle(other, 0, 0);
    }
    if (isInside) Touch(mesh_, result_);
}

Meeting::Landing Meeting::Land(const Triangle &triangle, const btVector3 &normal) const {
    Landing landing{.normal = normal};
    for (const btVector3 &point : FindSole(shape_, -normal * pose_.getBasis())) {
        landing.sole.push_back(pose_(point));
        const btVector3 &place = landing.sole.back();
        const btScalar fall = std::max<btScalar>(-normal.dot(GetWay(place)), 0);
        landing.fall = std::max(landing.fall, fall);
        landing.lowest = std::min(landing.lowest, normal.dot(place - triangle.corners[0]));
    }
    if (landing.lowest > slack_ + landing.fall) return landing;

    landing.on = landing.sole;
    btScalar wayOut = BT_LARGE_FLOAT; // over an edge
    for (int i = 0; i < 3; ++i) {
        const btVector3 &corner = triangle.corners[i];
        const btVector3 inwards = triangle.front.cross(triangle.corners[(i + 1) % 3] - corner).normalized();
        landing.on = Clip(landing.on, corner, inwards, same_);
        btScalar furthest = 0;
        for (const btVector3 &place : landing.on) furthest = std::max(furthest, (place - corner).dot(inwards));
        wayOut = std::min(wayOut, furthest);
    }
    for (const btVector3 &place : landing.on)
        landing.depth = std::max(landing.depth, -normal.dot(place - triangle.corners[0]));
    // Else it has come from the side. What is no deeper than it has just fallen has come from above.
    landing.isStanding = !landing.on.empty() && landing.depth <= std::max({wayOut, landing.fall, same_});
    return landing;
}

void Meeting::processTriangle(btVector3 *corners, int, int) {
    if (!TestTriangleAgainstAabb2(corners, min_, max_)) return;
    const btVector3 across = (corners[1] - corners[0]).cross(corners[2] - corners[0]);
    if (!(across.length() > SIMD_EPSILON)) return;
    Triangle triangle = {{corners[0], corners[1], corners[2]}, across.normalized()};

    const bool isBehind = triangle.front.dot(pose_.getOrigin() - corners[0]) < 0;
    const btVector3 normal = isBehind ? -triangle.front : triangle.front;
    Landing landing = Land(triangle, normal);
    if (landing.lowest > slack_ + landing.fall) return;
    // The middle of a plank that leans on a step is below it.
    if (isBehind && landing.lowest < -slack_) {
        const Landing other = Land(triangle, triangle.front);
        if (other.isStanding && (!landing.isStanding || other.depth < landing.depth)) landing = other;
    }
    if (!landing.isStanding) {
        if (edges_.size() == edges_.capacity()) return TouchEdges(triangle);
        return edges_.push_back(triangle);
    }
    for (const btVector3 &place : landing.on) {
        const Contact contact = {place, landing.normal, landing.normal.dot(place - corners[0])};
        if (contact.height > slack_ + landing.fall) continue;
        if (std::ranges::any_of(landing.sole, [&](const btVector3 &own) { return IsSame(own, place); }))
            AddFoot(contact, landing.sole.size());
        else
            AddCut(contact);
    }
}

void Meeting::AddFoot(const Contact &foot, size_t soleSize) {
    size_t besides = 1;
    for (const Contact &known : feet_) {
        if (known.normal.dot(foot.normal) < kOnePlane) continue;
        if (IsSame(known.place, foot.place)) return;
        ++besides;
    }
    if (feet_.size() < feet_.capacity()) feet_.push_back(foot);
    isWhole_ |= besides >= soleSize;
}

// Of many, those that are furthest out carry it.
void Meeting::AddCut(const Contact &cut) {
    if (cuts_.size() < cuts_.capacity()) return cuts_.push_back(cut);
    const auto getReach = [&](const Contact &known) { return known.place.distance2(pose_.getOrigin()); };
    Contact &nearest = *std::ranges::min_element(cuts_, {}, getReach);
    if (getReach(cut) > getReach(nearest)) nearest = cut;
}

void Meeting::Add(const Contact &contact) {
    const btTransform &space = mesh_.getWorldTransform();
    result_.addContactPoint(space.getBasis() * contact.normal, space(contact.place - contact.normal * contact.height),
                            contact.height);
}

// Bullet takes none that is further away. It slows the body down so far that it just gets there.
void Meeting::Foresee(const Contact &contact) {
    const btCollisionObject &body = *body_.getCollisionObject(), &mesh = *mesh_.getCollisionObject();
    const btTransform &space = mesh_.getWorldTransform();
    const btVector3 place = space(contact.place), met = space(contact.place - contact.normal * contact.height);
    btManifoldPoint point(body.getWorldTransform().invXform(place), mesh.getWorldTransform().invXform(met),
                          space.getBasis() * contact.normal, contact.height);
    point.m_positionWorldOnA = place;
    point.m_positionWorldOnB = met;
    point.m_combinedFriction = btManifoldResult::calculateCombinedFriction(&body, &mesh);
    btPlaneSpace1(point.m_normalWorldOnB, point.m_lateralFrictionDir1, point.m_lateralFrictionDir2);
    result_.getPersistentManifold()->addManifoldPoint(point, true);
}

// Hands on what Bullet finds. An edge that is no higher than what the body stands on is no obstacle: it is a seam.
class Meeting::EdgeFilter final : public btManifoldResult {
public:
    EdgeFilter(const Meeting &meeting, const btCollisionObjectWrapper &triangle)
        : btManifoldResult(&meeting.body_, &triangle), meeting_(meeting) {
        setPersistentManifold(meeting.result_.getPersistentManifold());
    }
    void addContactPoint(const btVector3 &normal, const btVector3 &place, btScalar distance) override {
        const btVector3 met = meeting_.mesh_.getWorldTransform().invXform(place);
        const auto isBelow = [&](const Contact &foot) {
            return foot.normal.dot(met - foot.place) + foot.height <= meeting_.same_;
        };
        if (std::ranges::none_of(meeting_.feet_, isBelow)) meeting_.result_.addContactPoint(normal, place, distance);
    }

private:
    const Meeting &meeting_;
};

void Meeting::TouchEdges(Triangle &triangle) {
    btTriangleShape shape(triangle.corners[0], triangle.corners[1], triangle.corners[2]);
    shape.setMargin(0);
    const btCollisionObjectWrapper wrapper(&mesh_, &shape, mesh_.getCollisionObject(), mesh_.getWorldTransform(), -1,
                                           -1);
    EdgeFilter points(*this, wrapper);
    Touch(wrapper, points);
}

void Meeting::Touch(const btCollisionObjectWrapper &other, btManifoldResult &points) {
    btCollisionAlgorithm *algorithm =
        dispatcher_.findAlgorithm(&body_, &other, result_.getPersistentManifold(), BT_CLOSEST_POINT_ALGORITHMS);
    algorithm->processCollision(&body_, &other, info_, &points);
    algorithm->~btCollisionAlgorithm();
    dispatcher_.freeCollisionAlgorithm(algorithm);
}

class Algorithm final : public btActivatingCollisionAlgorithm {
public:
    Algorithm(const btCollisionAlgorithmConstructionInfo &info, const btCollisionObjectWrapper *body,
              const btCollisionObjectWrapper *mesh, bool isMeshFirst)
        : btActivatingCollisionAlgorithm(info, body, mesh), isMeshFirst_(isMeshFirst) {
        if (isMeshFirst) std::swap(body, mesh);
        contacts_ = m_dispatcher->getNewManifold(body->getCollisionObject(), mesh->getCollisionObject());
    }
    ~Algorithm() override { m_dispatcher->releaseManifold(contacts_); }

    void processCollision(const btCollisionObjectWrapper *body, const btCollisionObjectWrapper *mesh,
                          const btDispatcherInfo &info, btManifoldResult *result) override {
        if (isMeshFirst_) std::swap(body, mesh);
        result->setPersistentManifold(contacts_);
        Meeting(*body, *mesh, info, *m_dispatcher, *result).Find();
    }
    btScalar calculateTimeOfImpact(btCollisionObject *, btCollisionObject *, const btDispatcherInfo &,
                                   btManifoldResult *) override {
        return 1;
    }
    void getAllContactManifolds(btManifoldArray &all) override { all.push_back(contacts_); }

private:
    const bool isMeshFirst_;
    btPersistentManifold *contacts_;
};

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
