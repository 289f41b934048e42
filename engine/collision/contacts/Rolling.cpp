#include "engine/collision/contacts/Rolling.h"

#include "engine/collision/objects/ColObject.h"

#include <BulletCollision/BroadphaseCollision/btDispatcher.h>
#include <BulletCollision/CollisionShapes/btCollisionShape.h>
#include <BulletCollision/NarrowPhaseCollision/btPersistentManifold.h>

namespace kivo::collision {

namespace {

constexpr btScalar kRollingFriction = 0.25f; // by the weight: the steepest slope on which something round lies still

// Null for what is not round, and for what does not move by itself.
btRigidBody *GetRoller(const btCollisionObject &object) {
    if (!object.isActive() || object.isStaticOrKinematicObject()) return nullptr;
    const int shape = object.getCollisionShape()->getShapeType();
    const bool isRound =
        shape == SPHERE_SHAPE_PROXYTYPE || shape == CAPSULE_SHAPE_PROXYTYPE || shape == CYLINDER_SHAPE_PROXYTYPE;
    return isRound ? ColObject::Of(object) : nullptr;
}

// It turns about the point where it touches, so its middle slows down with it. Bullet's own rolling friction takes no
// impulse for more than 1, which is the weight of 6 kg in a substep.
void SlowDown(btRigidBody &body, const btVector3 &groundSpin, const btVector3 &arm, btScalar impulse) {
    const btVector3 spin = body.getAngularVelocity() - groundSpin;
    const btScalar speed = spin.length();
    if (speed < SIMD_EPSILON) return;
    const btVector3 axis = spin / speed;
    const btScalar inertia =
        1 / axis.dot(body.getInvInertiaTensorWorld() * axis) + axis.cross(arm).length2() / body.getInvMass();
    const btVector3 lost = axis * std::min(speed, kRollingFriction * arm.length() * impulse / inertia);
    body.setAngularVelocity(body.getAngularVelocity() - lost);
    body.setLinearVelocity(body.getLinearVelocity() - lost.cross(arm));
}

} // namespace

void SlowRolling(btDispatcher &dispatcher) {
    for (int i = 0; i < dispatcher.getNumManifolds(); ++i) {
        const btPersistentManifold &contact = *dispatcher.getManifoldByIndexInternal(i);
        const btCollisionObject *const bodies[] = {contact.getBody0(), contact.getBody1()};
        for (const int own : {0, 1}) {
            btRigidBody *roller = GetRoller(*bodies[own]);
            for (int point = 0; roller && point < contact.getNumContacts(); ++point) {
                const btManifoldPoint &touched = contact.getContactPoint(point);
                const btVector3 &place = own == 0 ? touched.getPositionWorldOnA() : touched.getPositionWorldOnB();
                const btVector3 &normal = touched.m_normalWorldOnB;
                const btVector3 arm = normal * normal.dot(roller->getWorldTransform().getOrigin() - place);
                const btVector3 &groundSpin = btRigidBody::upcast(bodies[1 - own])->getAngularVelocity();
                SlowDown(*roller, groundSpin, arm, touched.getAppliedImpulse());
            }
        }
    }
}

} // namespace kivo::collision
