#include "engine/collision/ragdoll/ImpactSounds.h"

#include "engine/audio/IAudio.h"
#include "engine/collision/ragdoll/RagdollPart.h"
#include "engine/collision/scene/Substep.h"
#include "engine/common/module/GlobalInterfaces.h"

#include <BulletCollision/BroadphaseCollision/btDispatcher.h>
#include <BulletCollision/NarrowPhaseCollision/btPersistentManifold.h>

namespace kivo::collision {

using common::g_interfaces;

namespace {

constexpr float kLeastDepth = 1, kLeastSquaredSpeed = 80;

// A contact that was foreseen counts as deep as it would have become in the substep.
bool IsDeep(const btPersistentManifold &contact) {
    const float yield =
        btRigidBody::upcast(contact.getBody0())->getInvMass() + btRigidBody::upcast(contact.getBody1())->getInvMass();
    for (int i = 0; i < contact.getNumContacts(); ++i) {
        const btManifoldPoint &point = contact.getContactPoint(i);
        const float spared = point.getDistance() > 0 ? point.getAppliedImpulse() * yield * kSubstep : 0;
        if (std::max(spared, -point.getDistance()) >= kLeastDepth) return true;
    }
    return false;
}

} // namespace

void PlaySoundAt(const std::string &name, const Vector3 &place) {
    if (g_interfaces.audio && !name.empty()) g_interfaces.audio->PlayEvent(name.c_str(), 1, place);
}

void ImpactSounds::Gather(btDispatcher &dispatcher) {
    for (const btPersistentManifold *contact :
         std::span(dispatcher.getInternalManifoldPointer(), size_t(dispatcher.getNumManifolds()))) {
        if (!IsDeep(*contact)) continue;
        const ColUserData *one = ColUserData::Of(*contact->getBody0()), *other = ColUserData::Of(*contact->getBody1());
        if (!one || !other || one->IsObject() == other->IsObject()) continue;
        for (const btCollisionObject *body : {contact->getBody0(), contact->getBody1()}) {
            const RagdollPart *part = RagdollPart::Of(*body);
            if (part && !part->GetSound().empty() && part->getLinearVelocity().length2() >= kLeastSquaredSpeed)
                impacts_.push_back({part->GetSound(), ToWorld(part->getWorldTransform().getOrigin())});
        }
    }
}

void ImpactSounds::Play() {
    if (g_interfaces.game)
        for (const Impact &impact : impacts_) PlaySoundAt(impact.sound, impact.place);
    impacts_.clear();
}

} // namespace kivo::collision
