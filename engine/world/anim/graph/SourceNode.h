#pragma once

#include "engine/world/anim/SkelPlayState.h"
#include "engine/world/anim/graph/IAnimationNode.h"

namespace kivo::world {

// The leaf of an animation graph: plays one clip on a clock of its own. Bones that the clip does not drive stand as the
// skeleton has them. Without a clip it writes nothing.
class SourceNode final : public IAnimationNode {
public:
    explicit SourceNode(Animator *animator) : IAnimationNode(animator, &python::g_objectType<SourceNode>) {}

    void Update(float rate) override;
    void Evaluate(PoseBuffer &out, const float *phase) override;
    void SetPhase(float phase) override;
    void Activate() override;
    void Deactivate() override;
    Timing GetDurationAndPhase() const override;

    // To the clip of that name, from its start and with its own loop flag. It raises for one that the model lacks,
    // unless that is allowed.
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
