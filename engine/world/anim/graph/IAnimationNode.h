#pragma once

#include "engine/script/PyObjectPlus.h"
#include "engine/world/anim/graph/PoseBuffer.h"

namespace kivo::world {

class Animator;

// A node of an animation graph, which is also a script object. Its animator, its parents, and scripts hold references
// to it. Only active nodes are updated, and only nodes with a weight in their parent are evaluated. A node may outlive
// its animator, but no longer writes anything after that. Main thread only. Values that are not finite are ignored.
class IAnimationNode : public PyObjectPlus {
public:
    struct Timing {
        float duration = 0; // seconds
        float phase = 0;    // fraction of the duration
    };

    virtual ~IAnimationNode() = default;

    // Advances by one frame, at the node's time scale multiplied by `rate`. Hot path, like Evaluate.
    virtual void Update(float rate) = 0;
    // If `phase` is not null, computes the pose at that phase. The clocks do not change.
    virtual void Evaluate(PoseBuffer &out, const float *phase) = 0;
    virtual void SetPhase(float phase) = 0;
    virtual void Activate() = 0;
    virtual void Deactivate() = 0;
    virtual Timing GetDurationAndPhase() const = 0;

    bool IsActive() const { return active_; }
    float GetTimeScale() const { return timeScale_; }
    void SetTimeScale(float scale) { timeScale_ = std::isfinite(scale) ? scale : timeScale_; }
    // The callback is called each time the phase passes `exitPhase`. If it is not callable, this raises a Python
    // exception, and the node has no callback.
    void SetExitTimeCallback(float exitPhase, python::Ref callable);

    virtual void VisitScripts(python::Visitor &visit) { visit(exitCallable_); }

    Animator *GetAnimator() const { return link_.expired() ? nullptr : animator_; }

    std::string nodeName;

protected:
    IAnimationNode(Animator *animator, Type *type);

    uint32_t GetBoneCount() const;
    // If the phase has moved against the direction of playing, it has wrapped around at the end.
    void OnPhaseMoved(float from, float to, bool isBackwards) const;

    bool active_ = false;
    float timeScale_ = 1;

private:
    friend class BlendNode;

    Animator *animator_;
    std::weak_ptr<Animator> link_;
    std::vector<IAnimationNode *> parents_; // one entry for each reference
    float exitPhase_ = 0;
    python::Ref exitCallable_;
};

} // namespace kivo::world
