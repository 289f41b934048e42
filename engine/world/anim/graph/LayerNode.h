#pragma once

#include "engine/world/anim/graph/BlendNode.h"

namespace kivo::world {

enum class LayerBlendingMode {
    Override, // takes the place of the layers below, within its weight and mask
    Additive, // adds to them how it differs from its own base pose
};

class LayerNodeChildState final : public BlendNodeChildState {
public:
    LayerNodeChildState(BlendNode &parent, python::ObjectRef<IAnimationNode> child)
        : BlendNodeChildState(parent, std::move(child), &python::g_objectType<LayerNodeChildState>) {}

    // The child at additiveBasePhase. A source is sampled again only when that has changed.
    const PoseBuffer &GetAdditiveBasePose();

    LayerBlendingMode blendingMode = LayerBlendingMode::Override;
    float additiveBasePhase = 0;

private:
    friend class LayerNode;

    BoneShares openMask_; // what the layers above have left of each bone
    PoseBuffer pose_;
    std::optional<float> cachedBasePhase_;
    std::unique_ptr<PoseBuffer> basePose_;
};

// Lays each child over those before it. The first is taken whole, whatever its weight above 0.
class LayerNode final : public BlendNode {
public:
    explicit LayerNode(Animator *animator) : BlendNode(animator, &python::g_objectType<LayerNode>) {}

    void Evaluate(PoseBuffer &out, const float *phase) override;

private:
    BlendNodeChildState *NewChildState(python::ObjectRef<IAnimationNode> child) override;
    LayerNodeChildState &GetLayer(size_t index) const;
    void ShareOutBones(const float *phase);
    void EvaluateLayer(LayerNodeChildState &layer, PoseBuffer &out);
};

} // namespace kivo::world
