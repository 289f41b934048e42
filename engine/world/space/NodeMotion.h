#pragma once

#include "engine/math3d/Vector.h"
#include "engine/world/space/ISpaceNode.h"

namespace kivo::world {

class OnReachEvent;
class SpaceNode;

// A node's way to a target at constant speed, and the report of its arrival. The node owns it; its scene lists and
// steps it while it moves.
class NodeMotion {
public:
    explicit NodeMotion(SpaceNode &node) : node_(node) {}
    NodeMotion(const NodeMotion &) = delete;
    NodeMotion &operator=(const NodeMotion &) = delete;

    void MoveTo(math3d::Vector3 target, const ISpaceNode::Move &move);
    void StepMove(float milliseconds);
    void Stop();
    bool IsMoving() const { return length_ > 0; }
    // Null once the arrival is posted.
    IReachCallback *GetReachCallback() const { return onReach_; }

private:
    friend class OnReachEvent;

    bool CanMove(float speed) const;
    void Halt();
    // Posts the callback, which the game runs with its next events.
    void NotifyReach();
    // Forgets the callback, posted or not.
    void ClearMoveEvent();

    SpaceNode &node_;
    math3d::Vector3 way_;  // from the start to the target
    math3d::Vector3 owed_; // what rounding has taken from the steps so far
    double length_ = 0;
    double travelled_ = 0;
    float speed_ = 0; // units a millisecond
    uint32_t options_ = 0;
    IReachCallback *onReach_ = nullptr;
    OnReachEvent *posted_ = nullptr;
};

} // namespace kivo::world
