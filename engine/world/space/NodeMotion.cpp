/*
 * Moves a node in a straight line and reports its arrival to a script. MoveTo checks the request
 * and registers the motion with the scene, StepMove advances it, and Halt takes it off the scene's
 * list again. The callback waits in onReach_ until NotifyReach hands it to a pooled event, which
 * the game fires later. Motion and event point at each other until LeaveNode cuts both links.
 */
#include "engine/world/space/NodeMotion.h"

#include "engine/common/IEvent.h"
#include "engine/common/log/LogPrint.h"
#include "engine/common/memory/ObjectPool.h"
#include "engine/detour/ISceneDetour.h"
#include "engine/game/IGame.h"
#include "engine/world/WorldState.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/space/GraphOperation.h"
#include "engine/world/space/IReachCallback.h"
#include "engine/world/space/ISpaceObject.h"
#include "engine/world/space/SpaceNode.h"

#include <cmath>
#include <utility>

namespace kivo::world {

using common::LogError;

// Calls a script's callback on arrival. Owns the callback and a reference to the wrapper of the object that arrived.
class OnReachEvent final : public common::EventBase {
public:
    static common::ObjectPool<OnReachEvent, 100> &Pool() {
        static auto &pool = *new common::ObjectPool<OnReachEvent, 100>;
        return pool;
    }

    OnReachEvent(NodeMotion &motion, IReachCallback &callback, const python::ScriptLink &target)
        : motion_(&motion), callback_(callback), target_(target.Share()) {}

    const char *GetTypeName() const override { return "SpaceNode::Moveto Callback"; }
    bool IsReady() override { return true; }
    bool IsScriptCall() const override { return true; }
    // Once the link is cut, the event matches nothing, not even null.
    bool Matches(const void *object) const override { return motion_ && object == motion_; }
    bool Find(const void *callable) const override { return callback_.IsSame(callable); }
    void Fire() override {
        // Cut first, because the script may start another move of this node, and ClearMoveEvent
        // would then try to remove the event that is being fired.
        LeaveNode();
        callback_.Invoke(target_);
    }
    void Release() override {
        // Without this outer operation, each ReleaseLater could run at once, and so run script
        // code before the event is back in the pool.
        GraphOperation operation;
        LeaveNode();
        GraphOperation::ReleaseLater(callback_);
        GraphOperation::ReleaseLater(target_);
        Pool().Free(this);
    }

    void LeaveNode() {
        if (motion_) std::exchange(motion_, nullptr)->posted_ = nullptr;
    }

private:
    NodeMotion *motion_;
    IReachCallback &callback_;
    _object *target_;
};

bool NodeMotion::CanMove(float speed) const {
    // Written as a negation so that NaN is rejected too.
    if (!(speed > 0))
        LogError("Invalid moveto speed!");
    else if (!node_.GetOwnerScene() || !node_.GetParent())
        LogError("Moveto() failed, space node is not in scene!");
    else if (node_.GetParent()->GetNodeType() != NodeType::SceneNode)
        LogError("Moveto() failed, only useful for space node which is in first level!");
    else
        return true;
    return false;
}

void NodeMotion::MoveTo(math3d::Vector3 target, const ISpaceNode::Move &move) {
    GraphOperation operation;
    ClearMoveEvent();
    // A rejected request leaves a running move going, but the callback of that move has already
    // been dropped.
    if (!CanMove(move.speed)) {
        if (move.onReach) GraphOperation::ReleaseLater(*move.onReach);
        return;
    }
    onReach_ = move.onReach;
    if (move.start) node_.SetWorldPosition(*move.start);

    const math3d::Vector3 displacement = target - node_.GetWorldPosition();
    const float length = displacement.Length();
    if (!std::isfinite(length) || !node_.GetOwnerScene()) {
        LogError("Moveto() failed, there is no way to the target!");
        return Stop();
    }
    // Finished already. StepMove divides by the length, so a zero one must not get there.
    if (displacement.IsZero()) {
        Halt();
        return NotifyReach();
    }
    // A move that replaces a running one keeps its entry in the scene's list.
    if (!IsMoving()) node_.GetOwnerScene()->AddMovingNode(*this);
    displacement_ = displacement;
    roundingError_ = {};
    length_ = length;
    travelled_ = 0;
    speed_ = move.speed;
    options_ = move.options;
}

void NodeMotion::StepMove(float milliseconds) {
    if (!IsMoving()) return LogError("space node self moving failed!");
    if (node_.IsMovedByPhysics()) return;
    GraphOperation operation;
    double step = milliseconds > 0 ? speed_ * milliseconds : 0;
    // With length 10, travelled 9.5 and a step of 0.8, 10 < 10.3 holds and the step is cut to 0.5.
    // A step that ends exactly on the target arrives with the next one.
    const bool arrives = length_ < travelled_ + step;
    if (arrives) step = length_ - travelled_;
    travelled_ += step;
    // Far from the origin, a step can be finer than the precision of a float. So the next step makes up for the
    // rounding.
    const math3d::Vector3 from = node_.GetWorldPosition();
    // Near 100000, floats are about 0.0078 apart: a stride of 0.003 moves nothing and is carried
    // over, and the next one, now 0.006, moves the node by 0.0078.
    const math3d::Vector3 stride = displacement_ * float(step / length_) + roundingError_;
    math3d::Vector3 to = from + stride;
    roundingError_ = stride - (to - from);
    if (options_ & ISpaceNode::Move::kDetourHeight)
        if (const detour::ISceneDetour *navigation = node_.GetOwnerScene()->GetDetourScene(false))
            navigation->GetFirstMeshHeight(to.x, to.z, to.y);
    // If the move gets stopped during this call, no arrival is reported.
    node_.SetWorldPosition(to);
    // Before NotifyNodeMoved, whose callback may start the node's next move.
    if (arrives && IsMoving()) {
        Halt();
        NotifyReach();
    }
    NotifyNodeMoved(node_);
}

void NodeMotion::Stop() {
    GraphOperation operation;
    ClearMoveEvent();
    Halt();
}

// Leaves onReach_ alone, so that NotifyReach can still use it after the move has ended.
void NodeMotion::Halt() {
    if (IsMoving()) node_.GetOwnerScene()->RemoveMovingNode(*this);
    length_ = 0;
}

void NodeMotion::NotifyReach() {
    IReachCallback *callback = std::exchange(onReach_, nullptr);
    if (!callback) return;
    ISpaceObject *object = node_.GetObject();
    // Without an object that has a script wrapper there is no target to pass, and the callback is
    // dropped uncalled.
    if (object && object->GetScriptObject())
        posted_ = OnReachEvent::Pool().Alloc(*this, *callback, object->GetScriptLink());
    if (posted_)
        common::g_interfaces.game->RegisterEvent(posted_);
    else
        GraphOperation::ReleaseLater(*callback);
}

void NodeMotion::ClearMoveEvent() {
    if (posted_) common::g_interfaces.game->RemoveEvent(posted_);
    // Releasing the event clears posted_ through LeaveNode. If it is still set, the link is cut
    // here, so that the event keeps no pointer to this motion.
    if (posted_) {
        LogError("Failed to unregister move to event! %s", node_.GetName().c_str());
        posted_->LeaveNode();
    }
    if (onReach_) GraphOperation::ReleaseLater(*std::exchange(onReach_, nullptr));
}

} // namespace kivo::world
