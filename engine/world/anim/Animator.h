#pragma once

#include "engine/script/PyObjectPlus.h"
#include "engine/world/anim/SkeletalAnim.h"

namespace kivo::world {

class IAnimationNode;
struct PoseBuffer;

// What a skeletal model asks for its pose: its player, or a tree of animation nodes (graph/) that a script has set. Who
// began last has the pose. The model owns the animator until scripts first see it; they may keep it when the model has
// gone and has cleared it.
class Animator final : public SkeletalAnim, public PyObjectPlus {
public:
    using NodeRef = python::ObjectRef<IAnimationNode>;

    Animator();
    ~Animator();

    // Hot. It runs no script: see CallDueExitCallbacks.
    void Update(bool withPose, const math3d::Matrix &world);
    // As SkeletalAnim's.
    bool CatchUp() override;
    // While something else moves the bones the tree stands still, and plays no events.
    void SetTreeResting(bool rests) { isTreeResting_ = rests; }
    bool IsUpdating() const { return isUpdating_; }
    // Whether the next Update may change the pose.
    bool IsAnimating() const;

    // These raise for scripts.
    NodeRef CreateNode(const std::string &type);
    // Null takes the tree away.
    void SetAnimationTree(NodeRef root, std::optional<bool> activate = true);
    void ActivateAnimationTree();
    void DeactivateAnimationTree(); // freezes the pose, if the tree has it
    bool IsAnimationTreeActive() const;

    bool IsPoseOfTree() const { return isPoseOfTree_; }
    // For a clip that begins. The tree stays, for the next ActivateAnimationTree.
    void GivePoseToPlayer();

    void VisitScripts(python::Visitor &visit);

    // It expires with the animator.
    std::weak_ptr<Animator> GetWeakLink();

    // Called before a tree takes the pose from the player or from another tree, and before one that has it stops.
    std::function<void()> onTreeChange;

private:
    IAnimationNode &RequireTree() const;
    bool IsTreeRunning() const { return IsAnimationTreeActive() && !isTreeResting_; }
    void GivePoseToTree();
    void ShowTree(const FrameStep *step);

    NodeRef tree_;
    std::unique_ptr<PoseBuffer> poseBuffer_;
    std::shared_ptr<Animator> link_; // owns nothing
    bool isUpdating_ = false, isTreeResting_ = false, isPoseOfTree_ = false;
    bool isTreeDue_ = false; // it has gone on since its pose was last shown
};

} // namespace kivo::world
