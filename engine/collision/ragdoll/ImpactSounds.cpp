#include "engine/collision/ragdoll/ImpactSounds.h"

#include "engine/audio/IAudio.h"
#include "engine/collision/ragdoll/RagdollPart.h"
#include "engine/collision/scene/Substep.h"
#include "engine/common/module/GlobalInterfaces.h"

#include <BulletCollision/BroadphaseCollision/btDispatcher.h>
#include <BulletCollision/NarrowPhaseCollision/btPersistentManifold.h>

#include <algorithm>

namespace kivo::collision {

using common::g_interfaces;

namespace {

constexpr float kMinDepth = 1, kMinSquaredSpeed = 80;

// The impact on one part in a substep, over all its contacts: the corners of a face share an impact, and so do two
// floors below one part.
struct Blow {
    const RagdollPart *part;
    float depth = 0, spared = 0;

    void Add(const btPersistentManifold &contact) {
        const float yield = btRigidBody::upcast(contact.getBody0())->getInvMass() +
                            btRigidBody::upcast(contact.getBody1())->getInvMass();
        for (int i = 0; i < contact.getNumContacts(); ++i) {
            const btManifoldPoint &point = contact.getContactPoint(i);
            depth = std::max(depth, -point.getDistance());
            if (point.getDistance() > 0) spared += point.getAppliedImpulse() * yield * kSubstep;
        }
    }
    // A contact that was found before the bodies touched counts by how deep it would have become in the substep.
    bool IsHard() const { return std::max(depth, spared) >= kMinDepth; }
};

} // namespace

void PlaySoundAt(const std::string &name, const Vector3 &position) {
    if (g_interfaces.audio && !name.empty()) g_interfaces.audio->PlayEvent(name.c_str(), 1, position);
}

void ImpactSounds::Gather(btDispatcher &dispatcher) {
    std::vector<Blow> blows;
    for (const btPersistentManifold *contact :
         std::span(dispatcher.getInternalManifoldPointer(), size_t(dispatcher.getNumManifolds()))) {
        const btCollisionObject *body = contact->getBody0(), *object = contact->getBody1();
        if (!RagdollPart::Of(*body)) std::swap(body, object);
        const RagdollPart *part = RagdollPart::Of(*body);
        const ColUserData *met = ColUserData::Of(*object);
        if (!part || !met || !met->IsObject() || part->GetSound().empty() ||
            part->getLinearVelocity().length2() < kMinSquaredSpeed)
            continue;
        auto blow = std::ranges::find(blows, part, &Blow::part);
        if (blow == blows.end()) blow = blows.insert(blow, {part});
        blow->Add(*contact);
    }
    for (const Blow &blow : blows)
        if (blow.IsHard())
            impacts_.push_back({blow.part->GetSound(), ToWorld(blow.part->getWorldTransform().getOrigin())});
}

void ImpactSounds::Play() {
    if (g_interfaces.game)
        for (const Impact &impact : impacts_) PlaySoundAt(impact.sound, impact.position);
    impacts_.clear();
}

} // namespace kivo::collision
