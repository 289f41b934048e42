/*
 * Stacks the poses of the children, in two passes over the layers. DistributeBoneWeights goes down
 * from the top, evaluates the upper layers and stores in openMask_ what is left for each layer.
 * Evaluate then writes the bottom pose into `out` and calls EvaluateLayer upwards, which needs
 * those masks and poses. Between these calls, accumulatedWeights_ holds the coverage of each bone.
 */
#include "engine/world/anim/graph/LayerNode.h"

#include <algorithm>

namespace kivo::world {

class SourceNode;

const PoseBuffer &LayerNodeChildState::GetAdditiveBasePose() {
    if (!basePose_) basePose_ = std::make_unique<PoseBuffer>();
    // An empty cachedBasePhase_ differs from any number, so the pose is then computed again.
    if (cachedBasePhase_ != additiveBasePhase) node->Evaluate(*basePose_, &additiveBasePhase);
    // A source that has no clip yet has not written a pose, so there is nothing to keep.
    const bool lasts = Py_TYPE(node.Get()) == &python::g_objectType<SourceNode> && basePose_->weights[0] > 0;
    cachedBasePhase_ = lasts ? std::optional(additiveBasePhase) : std::nullopt;
    return *basePose_;
}

BlendNodeChildState *LayerNode::NewChildState(python::ObjectRef<IAnimationNode> child) {
    return new LayerNodeChildState(*this, std::move(child));
}

// The cast relies on NewChildState, through which AddChild creates each child of this node.
LayerNodeChildState &LayerNode::GetLayer(size_t index) const {
    return static_cast<LayerNodeChildState &>(*children_[index].Get());
}

static float GetShare(const LayerNodeChildState &layer, const PoseBuffer &pose, float open, uint32_t bone) {
    return std::min(layer.boneWeights[bone] * layer.weight * pose.weights[bone], open);
}

// Goes from the top layer down. Each layer computes its pose, and overriding layers take their share of what is still
// free.
void LayerNode::DistributeBoneWeights(const float *phase) {
    const uint32_t boneCount = GetBoneCount();
    std::fill_n(GetLayer(children_.size() - 1).openMask_.begin(), boneCount, 1.f);
    for (size_t index = children_.size() - 1; index > 0; --index) {
        LayerNodeChildState &layer = GetLayer(index);
        BoneShares &left = GetLayer(index - 1).openMask_;
        std::copy_n(layer.openMask_.begin(), boneCount, left.begin());
        if (layer.weight <= 0) continue;
        layer.node->Evaluate(layer.pose_, phase);
        if (layer.blendingMode == LayerBlendingMode::Additive) continue;
        // With weights of 0.75 at the top and 0.5 below it, the top leaves 0.25 free. GetShare
        // cuts the second share to that, and 0 is left, never less.
        for (uint32_t bone = 0; bone < boneCount; ++bone) left[bone] -= GetShare(layer, layer.pose_, left[bone], bone);
    }
}

// The coverage of a bone is the mask with which the previous layers have written it, or 0 if none has.
void LayerNode::EvaluateLayer(LayerNodeChildState &layer, PoseBuffer &out) {
    const PoseBuffer *base = layer.blendingMode == LayerBlendingMode::Additive ? &layer.GetAdditiveBasePose() : nullptr;
    BoneMixer mix;
    for (uint32_t bone = 0, count = GetBoneCount(); bone < count; ++bone) {
        const float open = layer.openMask_[bone], share = GetShare(layer, layer.pose_, open, bone);
        float &coverage = accumulatedWeights_[bone];
        if (!base) {
            if (share > 0) mix(out.bones[bone], layer.pose_.bones[bone], coverage == 0 ? 1 : share / open);
            if (share > 0 || coverage > 0) coverage = open;
        } else if (share > 0 && coverage > 0) {
            // Overriding layers above will shrink this result, so the share is scaled up first.
            // Under an override of 0.5, an additive weight of 0.5 over a coverage of 0.5 is added
            // fully, and the override then halves it.
            mix.Add(out.bones[bone], base->bones[bone], layer.pose_.bones[bone], share / coverage);
        }
    }
}

void LayerNode::Evaluate(PoseBuffer &out, const float *phase) {
    const uint32_t boneCount = GetBoneCount();
    // DistributeBoneWeights needs at least one child, because it starts at children_.size() - 1.
    if (children_.empty() || boneCount == 0) return out.weights.fill(0);
    DistributeBoneWeights(phase);

    const LayerNodeChildState &bottom = GetLayer(0);
    if (bottom.weight > 0) bottom.node->Evaluate(out, phase);
    for (uint32_t bone = 0; bone < boneCount; ++bone) {
        const bool isWritten = bottom.weight > 0 && out.weights[bone] > 0 && bottom.boneWeights[bone] > 0;
        accumulatedWeights_[bone] = isWritten ? bottom.openMask_[bone] : 0;
    }
    for (size_t index = 1; index < children_.size(); ++index)
        if (GetLayer(index).weight > 0) EvaluateLayer(GetLayer(index), out);
    for (uint32_t bone = 0; bone < boneCount; ++bone) out.weights[bone] = accumulatedWeights_[bone] > 0 ? 1 : 0;
}

} // namespace kivo::world
