#include "engine/world/anim/Animator.h"

#include "engine/world/anim/graph/LayerNode.h"
#include "engine/world/anim/graph/SourceNode.h"

#include <algorithm>

namespace kivo::world {

Animator::Animator() : PyObjectPlus(&python::g_objectType<Animator>, Link::Later) {}

// Destroying the tree may run scripts, which must not reach the animator through a node any more.
Animator::~Animator() { link_.reset(); }

std::weak_ptr<Animator> Animator::GetWeakLink() {
    if (!link_) link_.reset(this, [](Animator *) {});
    return link_;
}

void Animator::Update(bool withPose, const math3d::Matrix &world) {
    if (!isPoseOfTree_) return Tick(withPose, world);
    ClearEvents();
    TakeChanges();
    isTreeDue_ = IsTreeRunning();
    if (isTreeDue_) KeepPose();
    isUpdating_ = true;
    if (isTreeDue_) tree_->Update(GetTimeScale());
    isUpdating_ = false;
    if (!withPose) return;
    const FrameStep step = GetFrameStep(world);
    if (isTreeDue_)
        ShowTree(&step);
    else if (!IsSetByPhysics())
        TakeStep(step);
}

void Animator::ShowTree(const FrameStep *step) {
    isTreeDue_ = false;
    tree_->Evaluate(*poseBuffer_, nullptr);
    std::copy_n(poseBuffer_->bones.begin(), GetBoneCount(), EditPose().begin());
    step ? ShowPose(step) : ShowPoseWithChanges();
}

bool Animator::RefreshPose() {
    if (!isPoseOfTree_) return SkeletalAnim::RefreshPose();
    if (!isTreeDue_) return false;
    ShowTree(nullptr);
    return true;
}

bool Animator::IsAnimating() const { return isPoseOfTree_ ? IsTreeRunning() : IsMoving() || IsPoseDue(); }

Animator::NodeRef Animator::CreateNode(const std::string &type) {
    if (type == "Source") return NodeRef::Take(new SourceNode(this));
    if (type == "Blend") return NodeRef::Take(new BlendNode(this));
    if (type == "Layer") return NodeRef::Take(new LayerNode(this));
    python::Raise(PyExc_ValueError, "Invalid node type: %s", type.c_str());
}

void Animator::SetAnimationTree(NodeRef root, std::optional<bool> activate) {
    root ? SwitchToTree() : SwitchToPlayer();
    if (tree_) tree_->Deactivate();
    const NodeRef old = std::exchange(tree_, std::move(root)); // destroyed last, because that may run scripts
    if (!tree_) return;
    if (activate.value_or(true)) tree_->Activate();
    if (poseBuffer_) return;
    // Bones that no node writes keep the reference pose.
    poseBuffer_ = std::make_unique<PoseBuffer>();
    std::ranges::copy(GetRig().GetReferencePose(), poseBuffer_->bones.begin());
}

void Animator::VisitScripts(python::Visitor &visit) { visit.Show(tree_.Get()); }

IAnimationNode &Animator::RequireTree() const {
    if (!tree_) python::Raise(PyExc_Exception, "There is no animation tree.");
    return *tree_.Get();
}

void Animator::ActivateAnimationTree() {
    RequireTree();
    SwitchToTree();
    tree_->Activate();
}

void Animator::DeactivateAnimationTree() {
    IAnimationNode &tree = RequireTree();
    if (isPoseOfTree_ && onTreeChange) onTreeChange();
    tree.Deactivate();
}
bool Animator::IsAnimationTreeActive() const { return tree_ && tree_->IsActive(); }

void Animator::SwitchToTree() {
    if (onTreeChange) onTreeChange();
    isPoseOfTree_ = true;
}

void Animator::SwitchToPlayer() {
    if (IsAnimationTreeActive()) tree_->Deactivate();
    isPoseOfTree_ = false;
}

} // namespace kivo::world
