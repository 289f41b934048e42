#pragma once

#include "engine/world/anim/graph/IAnimationNode.h"

#include <map>

namespace kivo::world {

class BlendNode;

// The settings of a child in its parent: the current weight, the target weight, and a mask for bones. A script may keep
// this object after the parent is gone. Functions that need the parent then do nothing. Invalid values raise Python
// exceptions.
class BlendNodeChildState : public PyObjectPlus {
public:
    BlendNodeChildState(BlendNode &parent, python::ObjectRef<IAnimationNode> child,
                        Type *type = &python::g_objectType<BlendNodeChildState>);
    virtual ~BlendNodeChildState() = default;

    float GetTargetWeight() const { return targetWeight_; }
    void SetTargetWeight(float target);
    void SetBoneWeight(const std::string &bone, float value) { boneWeights[CheckBoneWeight(bone, value)] = value; }
    void SetBoneTreeWeight(const std::string &bone, float value); // including all bones below it
    // The parent then has the duration and phase of this child.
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
    float startWeight_ = 0; // where the next update continues
    float weightRate_ = 0;  // per second of the parent's time; 0 at the target
};

// Computes the weighted average of its children for each bone. The duration and phase are 0, unless the children are
// synchronized.
class BlendNode : public IAnimationNode {
public:
    using StateRef = python::ObjectRef<BlendNodeChildState>;
    static constexpr int kMaxDepth = 64;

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

    // The new child has weight 0. Raises a Python exception if the child contains this node, or if the tree would be
    // too deep.
    StateRef AddChild(python::ObjectRef<IAnimationNode> child);
    // From now on, all children take the same time for a cycle. This node sets their time scales.
    void SynchronizeChildren() { synchronizeChildren_ = true; }
    bool GetDeactivateZeroWeightChild() const { return deactivateZeroWeightChild_; }
    void SetDeactivateZeroWeightChild(bool on);

    // Seconds until a weight reaches its target. If this is 0, the next update sets the weight, even if time is paused.
    float smoothWeightsDuration = 0;

protected:
    virtual BlendNodeChildState *NewChildState(python::ObjectRef<IAnimationNode> child);

    std::vector<StateRef> children_;
    BoneShares accumulatedWeights_{};

private:
    friend class BlendNodeChildState;

    void SetActive(bool active);
    void AdvanceWeight(BlendNodeChildState &child, float seconds);
    float GetMeanDuration() const;
    // The number of nodes to the farthest leaf, and to the farthest root. The second function raises a Python exception
    // if it finds `below`. `known` makes sure that each node is counted once. Otherwise the number of paths could
    // double with every level if nodes are shared.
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
