#pragma once

#include "engine/script/PyObjectPlus.h"
#include "engine/world/anim/SkeletalAnim.h"

#include <functional>

namespace kivo::world {

class IAnimationNode;
struct PoseBuffer;

// Computes the pose of a skeletal model, either as an animation player, or with a tree of animation nodes (see graph/)
// that a script has set. The one that was started last controls the pose. The model owns the animator until a script
// first uses it. Scripts may keep it after the model has cleared it and is gone.
class Animator final : public SkeletalAnim, public PyObjectPlus {
public:
    using NodeRef = python::ObjectRef<IAnimationNode>;

    Animator();
    ~Animator();

    // Hot path. Does not run scripts: see CallDueExitCallbacks.
    void Update(bool withPose, const math3d::Matrix &world);
    // See SkeletalAnim.
    bool RefreshPose() override;
    // Pauses the tree while something else moves the bones. A paused tree reports no events.
    void SetTreePaused(bool paused) { isTreePaused_ = paused; }
    bool IsUpdating() const { return isUpdating_; }
    // Whether the next Update may change the pose.
    bool IsAnimating() const;

    // These functions raise Python exceptions.
    NodeRef CreateNode(const std::string &type);
    // Null removes the tree.
    void SetAnimationTree(NodeRef root, std::optional<bool> activate = true);
    void ActivateAnimationTree();
    void DeactivateAnimationTree(); // freezes the pose if the tree controls it
    bool IsAnimationTreeActive() const;

    bool IsPoseOfTree() const { return isPoseOfTree_; }
    // Call when a clip starts. The tree is kept for the next ActivateAnimationTree.
    void SwitchToPlayer();

    void VisitScripts(python::Visitor &visit);

    // It expires with the animator.
    std::weak_ptr<Animator> GetWeakLink();

    // Called before a tree takes control of the pose, and before DeactivateAnimationTree stops a tree that controls it.
    std::function<void()> onTreeChange;

private:
    IAnimationNode &RequireTree() const;
    bool IsTreeRunning() const { return IsAnimationTreeActive() && !isTreePaused_; }
    void SwitchToTree();
    void ShowTree(const FrameStep *step);

    NodeRef tree_;
    std::unique_ptr<PoseBuffer> poseBuffer_;
    std::shared_ptr<Animator> link_; // does not own the animator
    bool isUpdating_ = false, isTreePaused_ = false, isPoseOfTree_ = false;
    bool isTreeDue_ = false; // it has advanced since its pose was last shown
};

} // namespace kivo::world
