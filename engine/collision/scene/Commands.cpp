#include "engine/collision/scene/Commands.h"

#include "engine/collision/ragdoll/Ragdoll.h"
#include "engine/collision/scene/BroadphaseBox.h"
#include "engine/collision/scene/SceneCol.h"

namespace kivo::collision {

namespace {

constexpr float kReachInRadii = 1.5f;

// Calls `visit` for each body that can be pushed and whose bounding box overlaps this one.
void ForEachMovableBody(SceneCol &scene, const Vector3 &center, const Vector3 &half, auto visit) {
    const btVector3 middle = ToPhysics(center), extent = Unconverted(half);
    ForEachInBox(scene.GetDynamicsWorld(), middle - extent, middle + extent, [&](btCollisionObject &object) {
        btRigidBody *body = btRigidBody::upcast(&object);
        if (body && !body->isStaticObject()) visit(*body);
    });
}

} // namespace

bool ImpulseCommand::Run(SceneCol &scene, float) const {
    ForEachMovableBody(scene, center, half, [&](btRigidBody &body) {
        WakeIfSleeping(body);
        body.applyCentralImpulse(ToPhysics(impulse));
    });
    return true;
}

bool ExplodeCommand::Run(SceneCol &scene, float) const {
    ForEachMovableBody(scene, center, {radius, radius, radius}, [&](btRigidBody &body) {
        const RagdollPart *part = RagdollPart::Of(body);
        if (part && part->GetRagdoll().HasJustExploded()) return;
        WakeIfSleeping(body);
        btVector3 direction = body.getWorldTransform().getOrigin() - ToPhysics(center), min, max;
        body.getAabb(min, max);
        if (direction.length() - (max - min).length() / 2 > kReachInRadii * radius) return;

        direction.setY(std::max(direction.y(), 0.f));
        if (direction.length2() < kNoDirection) return;
        if (part && part->getNumConstraintRefs() > 0) direction = direction.normalized() + btVector3(0, kLift, 0);
        body.applyCentralImpulse(direction.normalized() * impulse);
    });
    return true;
}

bool ExplodeRagdollCommand::Run(SceneCol &, float) const {
    ragdoll->ExplodeSync(explosion.center, explosion.radius, explosion.impulse);
    return true;
}

bool RecorderCommand::Run(SceneCol &, float seconds) const { return ragdoll->RunRecorder(seconds); }

// --- The queue

void CommandQueue::Remove(const Ragdoll &ragdoll) {
    const auto isItsOwn = [&](const auto &command) {
        if constexpr (requires { command.ragdoll; }) return command.ragdoll == &ragdoll;
        return false;
    };
    for (std::vector<Command> *commands : {&queued_, &running_})
        std::erase_if(*commands, [&](const Command &command) { return std::visit(isItsOwn, command); });
}

void CommandQueue::MoveWithScene(const math3d::Vector3 &offset) {
    const auto move = [&](auto &command) {
        if constexpr (requires { command.center; }) command.center += offset;
        if constexpr (requires { command.explosion; }) command.explosion.center += offset;
    };
    for (std::vector<Command> *commands : {&queued_, &running_})
        for (Command &command : *commands) std::visit(move, command);
}

void CommandQueue::BeginStep() {
    running_.insert(running_.end(), queued_.begin(), queued_.end());
    queued_.clear();
}

void CommandQueue::Run(SceneCol &scene, float seconds) {
    const auto run = [&](const auto &command) { return command.Run(scene, seconds); };
    std::erase_if(running_, [&](const Command &command) { return std::visit(run, command); });
}

} // namespace kivo::collision
