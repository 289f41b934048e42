#pragma once

#include "engine/world/anim/graph/IAnimationNode.h"

#include <map>

namespace kivo::world {

class BlendNode;

// A child as its parent sees it: its weight, the target that this glides to, and its mask. A script may keep it longer
// than the parent lives; what needs that then does nothing. Wrong values raise.
class BlendNodeChildState : public PyObjectPlus {
public:
    BlendNodeChildState(BlendNode &parent, python::ObjectRef<IAnimationNode> child,
                        Type *type = &python::g_objectType<BlendNodeChildState>);
    virtual ~BlendNodeChildState() = default;

    float GetTargetWeight() const { return targetWeight_; }
    void SetTargetWeight(float target);
    void SetBoneWeight(const std::string &bone, float value) { boneWeights[CheckBoneWeight(bone, value)] = value; }
    void SetBoneTreeWeight(const std::string &bone, float value); // with all below it
    // The parent then has this child's duration and phase.
    void SetAsSyncMaster();

    void VisitScripts(python::Visitor &visit) { visit.Show(node.Get()); }

    const python::ObjectRef<IAnimationNode> node;
    float weight = 0; // of the last update
    BoneShares boneWeights;

private:
    friend class BlendNode;
    uint8_t CheckBoneWeight(const std::string &bone, float value) const;

    BlendNode *parent_;
    float targetWeight_ = 0;
    float startWeight_ = 0; // from which the next update goes on
    float weightRate_ = 0;  // a second of the parent's time; 0 when it has settled
};

// The weighted mean of its children, bone by bone. Unless it keeps them in step, its duration and phase are 0.
class BlendNode : public IAnimationNode {
public:
    using StateRef = python::ObjectRef<BlendNodeChildState>;
    static constexpr int kMostDepth = 64;

    explicit BlendNode(Animator *animator, Type *type = &python::g_objectType<BlendNode>)
        : IAnimationNode(animator, type) {}
    ~BlendNode() override;

    void Update(float rate) override;
    void Evaluate(PoseBuffer &out, const float *phase) override;
    void SetPhase(float phase) override;
    void Activate() override { SetActive(true); }
    void Deactivate() override { SetActive(false); }
    Timing GetDurationAndPhase() const override { return timing_; }
    void VisitScripts(python::Visitor &visit) override {
        IAnimationNode::VisitScripts(visit);
        for (const StateRef &child : children_) visit.Show(child.Get());
    }

    // With a weight of 0. It raises for a child that holds this node, or that makes a tree too deep.
    StateRef AddChild(python::ObjectRef<IAnimationNode> child);
    // From now on they all take the same time for a cycle: their time scales are this node's to set.
    void SynchronizeChildren() { synchronizeChildren_ = true; }
    bool GetDeactivateZeroWeightChild() const { return deactivateZeroWeightChild_; }
    void SetDeactivateZeroWeightChild(bool on);

    // Seconds in which a weight reaches its target. At 0 the next update has it there, also while time stands still.
    float smoothWeightsDuration = 0;

protected:
    virtual BlendNodeChildState *NewChildState(python::ObjectRef<IAnimationNode> child);

    std::vector<StateRef> children_;
    BoneShares accumulatedWeights_{};

private:
    friend class BlendNodeChildState;

    void SetActive(bool active);
    void GlideWeight(BlendNodeChildState &child, float seconds);
    float GetMeanDuration() const;
    // In nodes, to the farthest leaf and to the farthest root. The second raises when it meets `below`.
    // Each node is counted once: where nodes are shared, the number of ways can double with every level.
    using Levels = std::map<const IAnimationNode *, int>;
    static int CountLevelsDown(const IAnimationNode &node, Levels &known);
    static int CountLevelsUp(const IAnimationNode &node, const IAnimationNode &below, Levels &known);

    Timing timing_;
    bool deactivateZeroWeightChild_ = true;
    bool synchronizeChildren_ = false;
    const BlendNodeChildState *syncMaster_ = nullptr;
    PoseBuffer scratchPose_;
};

} // namespace kivo::world
