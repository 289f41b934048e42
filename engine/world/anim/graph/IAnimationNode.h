#pragma once

#include "engine/script/PyObjectPlus.h"
#include "engine/world/anim/graph/PoseBuffer.h"

namespace kivo::world {

class Animator;

// A node of an animation graph, and a script object: its animator, its parents and scripts hold it. Whether it is
// active decides whether it is updated; its weight with a parent, whether it is evaluated. It may outlive its animator,
// and then writes nothing. Main thread only. Numbers that are not finite are ignored.
class IAnimationNode : public PyObjectPlus {
public:
    struct Timing {
        float duration = 0; // seconds
        float phase = 0;    // of the duration
    };

    virtual ~IAnimationNode() = default;

    // One frame, at its own time scale times this rate. Hot, like Evaluate.
    virtual void Update(float rate) = 0;
    // With a phase, as it would be then; its clocks stay.
    virtual void Evaluate(PoseBuffer &out, const float *phase) = 0;
    virtual void SetPhase(float phase) = 0;
    virtual void Activate() = 0;
    virtual void Deactivate() = 0;
    virtual Timing GetDurationAndPhase() const = 0;

    bool IsActive() const { return active_; }
    float GetTimeScale() const { return timeScale_; }
    void SetTimeScale(float scale) { timeScale_ = std::isfinite(scale) ? scale : timeScale_; }
    // Called each time the phase passes the mark. It raises for what is not callable, and the node then has none.
    void SetExitTimeCallback(float exitPhase, python::Ref callable);

    virtual void VisitScripts(python::Visitor &visit) { visit(exitCallable_); }

    Animator *GetAnimator() const { return link_.expired() ? nullptr : animator_; }

    std::string nodeName;

protected:
    IAnimationNode(Animator *animator, Type *type);

    uint32_t GetBoneCount() const;
    // A phase that lies against the direction of play has gone round the end.
    void OnPhaseMoved(float from, float to, bool isBackwards) const;

    bool active_ = false;
    float timeScale_ = 1;

private:
    friend class BlendNode;

    Animator *animator_;
    std::weak_ptr<Animator> link_;
    std::vector<IAnimationNode *> parents_; // once for each time that they hold it
    float exitPhase_ = 0;
    python::Ref exitCallable_;
};

} // namespace kivo::world
