#pragma once

#include "engine/world/anim/graph/BlendNode.h"

namespace kivo::world {

enum class LayerBlendingMode {
    Override, // replaces the layers below, according to its weight and mask
    Additive, // adds its difference from its own base pose to them
};

class LayerNodeChildState final : public BlendNodeChildState {
public:
    LayerNodeChildState(BlendNode &parent, python::ObjectRef<IAnimationNode> child)
        : BlendNodeChildState(parent, std::move(child), &python::g_objectType<LayerNodeChildState>) {}

    // The pose of the child at additiveBasePhase. For a SourceNode, it is only computed again when that phase has
    // changed.
    const PoseBuffer &GetAdditiveBasePose();

    LayerBlendingMode blendingMode = LayerBlendingMode::Override;
    float additiveBasePhase = 0;

private:
    friend class LayerNode;

    BoneShares openMask_; // how much of each bone the layers above leave free
    PoseBuffer pose_;
    std::optional<float> cachedBasePhase_;
    std::unique_ptr<PoseBuffer> basePose_;
};

// Blends each child over the previous ones. The first child always counts fully if its weight is above 0.
class LayerNode final : public BlendNode {
public:
    explicit LayerNode(Animator *animator) : BlendNode(animator, &python::g_objectType<LayerNode>) {}

    void Evaluate(PoseBuffer &out, const float *phase) override;

private:
    BlendNodeChildState *NewChildState(python::ObjectRef<IAnimationNode> child) override;
    LayerNodeChildState &GetLayer(size_t index) const;
    void DistributeBoneWeights(const float *phase);
    void EvaluateLayer(LayerNodeChildState &layer, PoseBuffer &out);
};

} // namespace kivo::world
