#include "engine/collision/contacts/Rolling.h"

#include "engine/collision/objects/ColObject.h"

#include <BulletCollision/BroadphaseCollision/btDispatcher.h>
#include <BulletCollision/CollisionShapes/btCapsuleShape.h>
#include <BulletCollision/CollisionShapes/btCylinderShape.h>
#include <BulletCollision/CollisionShapes/btSphereShape.h>
#include <BulletCollision/NarrowPhaseCollision/btPersistentManifold.h>

namespace kivo::collision {

namespace {

constexpr btScalar kRollingFriction = 0.05f; // times the weight; also the steepest slope on which a ball rests

// Returns null if the object is not round, or does not move by itself.
btRigidBody *GetRollingBody(const btCollisionObject &object) {
    if (!object.isActive() || object.isStaticOrKinematicObject()) return nullptr;
    const int shape = object.getCollisionShape()->getShapeType();
    const bool isRound =
        shape == SPHERE_SHAPE_PROXYTYPE || shape == CAPSULE_SHAPE_PROXYTYPE || shape == CYLINDER_SHAPE_PROXYTYPE;
    return isRound ? ColObject::Of(object) : nullptr;
}

// Returns the part of `spin` about the body's own axis, as far as that axis lies along the ground.
btVector3 GetAxialPart(const btVector3 &spin, const btRigidBody &body, const btVector3 &normal) {
    const btVector3 own = body.getWorldTransform().getBasis().getColumn(1), lying = own - normal * normal.dot(own);
    return lying * lying.dot(spin);
}

// Returns the part of `spin` that rolling friction slows down. A cylinder falls over as freely as a box.
btVector3 GetRollingPart(const btVector3 &spin, const btRigidBody &body, const btVector3 &normal) {
    return body.getCollisionShape()->getShapeType() == CYLINDER_SHAPE_PROXYTYPE ? GetAxialPart(spin, body, normal)
                                                                                : spin;
}

btScalar GetRadius(const btCollisionShape &shape) {
    switch (shape.getShapeType()) {
    case SPHERE_SHAPE_PROXYTYPE:
        return static_cast<const btSphereShape &>(shape).getRadius();
    case CAPSULE_SHAPE_PROXYTYPE:
        return static_cast<const btCapsuleShape &>(shape).getRadius();
    default:
        return static_cast<const btCylinderShape &>(shape).getRadius();
    }
}

// The body rolls about the contact point, so slowing the rotation also slows the center. Bullet's own rolling friction
// is not used because it counts impulses above 1 as 1, which is the weight of only 6 kg in a substep.
void SlowDown(btRigidBody &body, const btVector3 &groundSpin, const btVector3 &position, const btVector3 &normal,
              btScalar impulse) {
    const btVector3 spin = GetRollingPart(body.getAngularVelocity() - groundSpin, body, normal);
    const btScalar speed = spin.length();
    if (speed < SIMD_EPSILON) return;
    const btVector3 axis = spin / speed;
    const btVector3 arm = normal * normal.dot(body.getWorldTransform().getOrigin() - position);
    const btScalar inertia =
        1 / axis.dot(body.getInvInertiaTensorWorld() * axis) + axis.cross(arm).length2() / body.getInvMass();
    const btScalar most = kRollingFriction * GetRadius(*body.getCollisionShape()) * impulse / inertia;
    const btVector3 lost = axis * std::min(speed, most);
    body.setAngularVelocity(body.getAngularVelocity() - lost);
    body.setLinearVelocity(body.getLinearVelocity() - lost.cross(arm));
}

// For two bodies that can both move. The other body gains the spin that this one loses, so the total stays the same and
// heaps come to rest.
void SlowEachOther(btRigidBody &body, btRigidBody &other, const btVector3 &normal, btScalar impulse) {
    btVector3 spin = body.getAngularVelocity() - other.getAngularVelocity();
    if (body.getCollisionShape()->getShapeType() != SPHERE_SHAPE_PROXYTYPE) spin = GetAxialPart(spin, body, normal);
    const btScalar speed = spin.length();
    if (speed < SIMD_EPSILON) return;
    const btVector3 axis = spin / speed, response = body.getInvInertiaTensorWorld() * axis,
                    otherResponse = other.getInvInertiaTensorWorld() * axis;
    const btScalar most = kRollingFriction * GetRadius(*body.getCollisionShape()) * impulse;
    const btScalar turn = std::min(speed / axis.dot(response + otherResponse), most);
    body.setAngularVelocity(body.getAngularVelocity() - response * turn);
    other.setAngularVelocity(other.getAngularVelocity() + otherResponse * turn);
}

} // namespace

void SlowRolling(btDispatcher &dispatcher) {
    for (int i = 0; i < dispatcher.getNumManifolds(); ++i) {
        const btPersistentManifold &contact = *dispatcher.getManifoldByIndexInternal(i);
        const btCollisionObject *const bodies[] = {contact.getBody0(), contact.getBody1()};
        for (const int own : {0, 1}) {
            btRigidBody *roller = GetRollingBody(*bodies[own]);
            btRigidBody &other = *const_cast<btRigidBody *>(btRigidBody::upcast(bodies[1 - own]));
            for (int point = 0; roller && point < contact.getNumContacts(); ++point) {
                const btManifoldPoint &touched = contact.getContactPoint(point);
                const btVector3 &normal = touched.m_normalWorldOnB;
                if (other.isStaticOrKinematicObject())
                    SlowDown(*roller, other.getAngularVelocity(),
                             own == 0 ? touched.getPositionWorldOnA() : touched.getPositionWorldOnB(), normal,
                             touched.getAppliedImpulse());
                else
                    SlowEachOther(*roller, other, normal, touched.getAppliedImpulse());
            }
        }
    }
}

} // namespace kivo::collision
