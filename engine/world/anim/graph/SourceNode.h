#pragma once

#include "engine/world/anim/SkelPlayState.h"
#include "engine/world/anim/graph/IAnimationNode.h"

namespace kivo::world {

// A leaf of an animation graph, which plays one clip on its own clock. Bones that the clip does not drive have their
// reference pose. Without a clip, the node does not write anything.
class SourceNode final : public IAnimationNode {
public:
    explicit SourceNode(Animator *animator) : IAnimationNode(animator, &python::g_objectType<SourceNode>) {}

    void Update(float rate) override;
    void Evaluate(PoseBuffer &out, const float *phase) override;
    void SetPhase(float phase) override;
    void Activate() override;
    void Deactivate() override;
    Timing GetDurationAndPhase() const override;

    // Selects the clip named `clipName`, which starts at its beginning, with its own loop flag. Raises a Python
    // exception if the model does not have this clip, unless allowMissingAsset is set.
    void BindClip();
    float GetLength() const; // seconds
    void SetLoop(bool loop);

    bool ignoreEvent = false;
    bool allowMissingAsset = false;
    std::string clipName;

private:
    // Null unless there is a clip to play.
    Animator *GetPlayer() const;
    float GetPhase() const;

    SkelPlayState playState_;
    bool clipMissing_ = false;
};

} // namespace kivo::world
