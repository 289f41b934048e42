#pragma once

#include "engine/math3d/Vector.h"
#include "engine/world/space/ISpaceNode.h"

namespace kivo::world {

class OnReachEvent;
class SpaceNode;

// Moves a node to a target in a straight line at constant speed, and reports the arrival. Owned by the node. While the
// node moves, its scene keeps this in a list and steps it.
class NodeMotion {
public:
    explicit NodeMotion(SpaceNode &node) : node_(node) {}
    NodeMotion(const NodeMotion &) = delete;
    NodeMotion &operator=(const NodeMotion &) = delete;

    void MoveTo(math3d::Vector3 target, const ISpaceNode::Move &move);
    void StepMove(float milliseconds);
    void Stop();
    bool IsMoving() const { return length_ > 0; }
    // Null once the arrival event has been posted.
    IReachCallback *GetReachCallback() const { return onReach_; }

private:
    friend class OnReachEvent;

    bool CanMove(float speed) const;
    void Halt();
    // Posts an event that calls the callback. The game runs it with its next events.
    void NotifyReach();
    // Cancels and releases the callback, even if its event has been posted.
    void ClearMoveEvent();

    SpaceNode &node_;
    math3d::Vector3 displacement_;  // from the start to the target
    math3d::Vector3 roundingError_; // accumulated; the next step makes up for it
    double length_ = 0;
    double travelled_ = 0;
    float speed_ = 0; // units per millisecond
    uint32_t options_ = 0;
    IReachCallback *onReach_ = nullptr;
    OnReachEvent *posted_ = nullptr;
};

} // namespace kivo::world
