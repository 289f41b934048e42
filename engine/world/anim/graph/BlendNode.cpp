/*
 * Glides the weights of the children towards their targets, keeps the children in step, and blends
 * their poses bone by bone. Update moves the weights first, because they decide which children are
 * active and what the mean duration is. It then sets time scales, updates the active children and
 * takes over the phase of one of them. Evaluate works with the weights that Update has left. Child
 * states hold references to their nodes, while the links back to parents are plain pointers, which
 * AddChild sets and the destructor clears.
 */
#include "engine/world/anim/graph/BlendNode.h"

#include "engine/common/FrameTimeControl.h"
#include "engine/world/anim/Animator.h"

namespace kivo::world {

using python::ObjectRef;
using python::Raise;

// --- A child

BlendNodeChildState::BlendNodeChildState(BlendNode &parent, ObjectRef<IAnimationNode> child, Type *type)
    : PyObjectPlus(type), node(std::move(child)), parent_(&parent) {
    boneWeights.fill(1);
}

// A glide starts from the present weight, so a new target on the way takes the full duration
// again: from 0.5 to 1 in 0.25 seconds is a rate of 2. Without a glide, only startWeight_ jumps.
// AdvanceWeight then copies it to the weight and notices a change from or to 0.
void BlendNodeChildState::SetTargetWeight(float target) {
    constexpr float kMaxWeight = 1e9f; // so that sums stay finite
    constexpr float kMinGlide = 1e-5f;
    if (!(target >= 0)) Raise(PyExc_ValueError, "targetWeight cannot be smaller than zero.");
    targetWeight_ = std::min(target, kMaxWeight);
    if (!parent_) return;
    const bool glides = parent_->smoothWeightsDuration >= kMinGlide;
    if (!glides) startWeight_ = targetWeight_;
    weightRate_ = glides ? (targetWeight_ - startWeight_) / parent_->smoothWeightsDuration : 0;
}

uint8_t BlendNodeChildState::CheckBoneWeight(const std::string &name, float value) const {
    const Animator *player = node->GetAnimator();
    const uint8_t bone = player ? player->FindBone(name) : kNoBone;
    if (bone == kNoBone) Raise(PyExc_ValueError, "Invalid bone name: %s", name.c_str());
    if (!(value >= 0 && value <= 1)) Raise(PyExc_ValueError, "Bone weight must be in the range [0, 1]");
    return bone;
}

void BlendNodeChildState::SetBoneTreeWeight(const std::string &name, float value) {
    const uint8_t top = CheckBoneWeight(name, value);
    for (const uint8_t bone : node->GetAnimator()->GetRig().GetBranch(top)) boneWeights[bone] = value;
}

void BlendNodeChildState::SetAsSyncMaster() {
    if (parent_) parent_->syncMaster_ = this;
}

// --- The tree

BlendNode::~BlendNode() {
    for (const StateRef &child : children_) {
        child->parent_ = nullptr;
        // This removes several entries at once if the child was added more than once. Without it,
        // CountLevelsUp would follow a pointer to a destroyed node.
        std::erase(child->node->parents_, this);
    }
}

int BlendNode::CountLevelsDown(const IAnimationNode &node, Levels &known) {
    if (known.contains(&node)) return known[&node];
    int maxCount = 0;
    if (const auto *blend = dynamic_cast<const BlendNode *>(&node))
        for (const StateRef &child : blend->children_)
            maxCount = std::max(maxCount, CountLevelsDown(*child->node.Get(), known));
    return known[&node] = maxCount + 1;
}

int BlendNode::CountLevelsUp(const IAnimationNode &node, const IAnimationNode &below, Levels &known) {
    // Meeting the future child on the way up means that the new link would close a circle, on
    // which later counts would never end.
    if (&node == &below) Raise(PyExc_ValueError, "An animation node cannot contain itself.");
    if (known.contains(&node)) return known[&node];
    int maxCount = 0;
    for (const IAnimationNode *parent : node.parents_)
        maxCount = std::max(maxCount, CountLevelsUp(*parent, below, known));
    return known[&node] = maxCount + 1;
}

BlendNodeChildState *BlendNode::NewChildState(ObjectRef<IAnimationNode> child) {
    return new BlendNodeChildState(*this, std::move(child));
}

BlendNode::StateRef BlendNode::AddChild(ObjectRef<IAnimationNode> child) {
    Levels up, down;
    // The longest path through the new link has the levels from this node up plus those from the
    // child down. A root that takes a chain of 64 nodes gives 1 + 64 = 65 and is refused before
    // either list has changed.
    if (CountLevelsUp(*this, *child.Get(), up) + CountLevelsDown(*child.Get(), down) > kMaxDepth)
        Raise(PyExc_ValueError, "An animation tree cannot be more than %d nodes deep.", kMaxDepth);
    child->parents_.push_back(this);
    return children_.emplace_back(StateRef::Take(NewChildState(std::move(child))));
}

void BlendNode::SetActive(bool active) {
    active_ = active;
    if (!active) timing_.phase = 0; // like the phase of its children
    for (const StateRef &child : children_)
        if (!deactivateZeroWeightChild_ || child->weight > 0)
            active ? child->node->Activate() : child->node->Deactivate();
}

void BlendNode::SetDeactivateZeroWeightChild(bool on) {
    if (std::exchange(deactivateZeroWeightChild_, on) == on || !active_) return;
    for (const StateRef &child : children_)
        if (child->weight == 0) on ? child->node->Deactivate() : child->node->Activate();
}

void BlendNode::SetPhase(float phase) {
    if (!std::isfinite(phase)) return;
    for (const StateRef &child : children_)
        if (child->node->IsActive()) child->node->SetPhase(phase);
    timing_.phase = phase;
}

// --- Every frame

void BlendNode::AdvanceWeight(BlendNodeChildState &child, float seconds) {
    const float rate = child.weightRate_, old = child.weight;
    float &now = child.startWeight_;
    now += rate * seconds;
    // A step of 0.1 seconds at rate 2 takes 0.9 to 1.1, beyond a target of 1, so the weight is cut
    // to 1 and the glide ends.
    if ((rate > 0 && now > child.targetWeight_) || (rate < 0 && now < child.targetWeight_)) {
        now = child.targetWeight_;
        child.weightRate_ = 0;
    }
    child.weight = now;
    if (!deactivateZeroWeightChild_) return;
    if (old > 0 && now == 0) child.node->Deactivate();
    if (old == 0 && now > 0) {
        child.node->Activate();
        // The child was not updated while it was inactive, so it takes the phase of the last
        // update before it advances with the others.
        if (synchronizeChildren_) child.node->SetPhase(timing_.phase);
    }
}

// Keeps a running mean: weights 1 and 3 with durations 2 and 4 give 2 at first, then 0.25 * 2 +
// 0.75 * 4 = 3.5. If no child has a weight, the duration of the first one is used.
float BlendNode::GetMeanDuration() const {
    float sum = 0, mean = 0;
    for (const StateRef &child : children_) {
        if (child->weight <= 0) continue;
        const float share = child->weight / (sum += child->weight);
        mean = (1 - share) * mean + share * child->node->GetDurationAndPhase().duration;
    }
    return sum > 0 || children_.empty() ? mean : children_[0]->node->GetDurationAndPhase().duration;
}

void BlendNode::Update(float rate) {
    const float speed = timeScale_ * rate;
    // Weights also move towards their targets when the node plays backwards.
    const float seconds = std::abs(float(FrameTimeControl::GetFrameTime()) * speed * 0.001f);
    if (!std::isfinite(seconds)) return;
    for (const StateRef &child : children_) AdvanceWeight(*child.Get(), seconds);
    if (syncMaster_)
        timing_.duration = syncMaster_->node->GetDurationAndPhase().duration;
    else if (synchronizeChildren_)
        timing_.duration = GetMeanDuration();

    const IAnimationNode *leader = nullptr;
    for (const StateRef &child : children_) {
        IAnimationNode &node = *child->node.Get();
        if (!node.IsActive()) continue;
        if (synchronizeChildren_) {
            // A child of 4 seconds gets the scale 2 if the common duration is 2 seconds, and so
            // ends its cycle in time.
            node.SetTimeScale(timing_.duration == 0 ? 1 : node.GetDurationAndPhase().duration / timing_.duration);
            leader = &node;
        }
        node.Update(speed);
    }
    if (syncMaster_) leader = syncMaster_->node.Get();
    const float before = std::exchange(timing_.phase, leader ? leader->GetDurationAndPhase().phase : 0);
    if (leader && leader->IsActive()) OnPhaseMoved(before, timing_.phase, speed < 0);
}

// Each child is blended with its share of the weights so far, which results in the weighted average of all.
void BlendNode::Evaluate(PoseBuffer &out, const float *phase) {
    const uint32_t boneCount = GetBoneCount();
    float total = 0;
    for (const StateRef &state : children_) {
        const BlendNodeChildState &child = *state.Get();
        if (child.weight <= 0 || boneCount == 0) continue;
        // The first child with a weight writes straight into `out`. Where its mask is 0, the
        // accumulated weight is 0 too, so the next child that has the bone gets the fraction own /
        // own = 1 and replaces it.
        if (total == 0) {
            child.node->Evaluate(out, phase);
            for (uint32_t bone = 0; bone < boneCount; ++bone)
                accumulatedWeights_[bone] = child.boneWeights[bone] * child.weight * out.weights[bone];
        } else {
            child.node->Evaluate(scratchPose_, phase);
            BoneMixer mix;
            for (uint32_t bone = 0; bone < boneCount; ++bone)
                if (const float own = child.boneWeights[bone] * child.weight * scratchPose_.weights[bone]; own > 0)
                    mix(out.bones[bone], scratchPose_.bones[bone], own / (accumulatedWeights_[bone] += own));
        }
        total += child.weight;
    }
    if (total == 0) return out.weights.fill(0);
    // With weights 1 and 3, a bone that the second child masks out ends at 1 / 4.
    for (uint32_t bone = 0; bone < boneCount; ++bone) out.weights[bone] = accumulatedWeights_[bone] / total;
}

} // namespace kivo::world
