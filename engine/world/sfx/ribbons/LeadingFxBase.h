#pragma once

#include "engine/world/model/Model.h"
#include "engine/world/sfx/ribbons/RibbonFxBase.h"
#include "engine/world/space/ISceneListener.h"
#include "engine/world/space/ObjectWatch.h"

namespace kivo::world {

// Base class of effects that run from their node, or from a bone, to an end point. The end point is a position, or a
// socket or bone of a model, which is followed as long as it stays in its scene. Another effect may play at the end.
// The record is a LeadingFxBaseData.
class LeadingFxBase : public RibbonFxBase, public ISceneListener {
public:
    bool InitFromData(const SfxBaseData &record, int level) override;
    void TakeDefaults() override;
    void ReleaseResources() override;
    void Restart() override;
    void OnSceneMoved(const math3d::Vector3 &offset) override;

    void SetEndPos(const math3d::Vector3 &position) override { endOffset_ = position; }
    void GetEndPos(math3d::Vector3 &out) const override { out = endOffset_; }
    void AttachEndPos(IModel *model, int socket, bool resetsEndPos) override;
    void AttachToBone(IModel *model, int startBone, int endBone) override;
    void DetachEndPos() override { target_.Drop(); }
    void SetSoundPriority(int priority) override;
    void SetVolume(float volume) override;

protected:
    using RibbonFxBase::RibbonFxBase;

    void AdvanceTime() override;
    void OnStateChanged(SfxState old) override;
    // Also call before drawing, because the model may have moved since the last update.
    void FindEnds();

    math3d::Vector3 start_, end_; // world space
    float margin_ = 0;            // how far it extends from the line between them

private:
    static constexpr uint16_t kNoEnd = 0xFFFF;

    std::optional<math3d::Vector3> FindBone(uint16_t bone) const;
    math3d::Vector3 FindEnd() const;

    math3d::Vector3 endOffset_;
    uint16_t startBone_ = kNoEnd, endBone_ = kNoEnd;
    int endSocket_ = 0; // used if there is no end bone
    ObjectWatch<Model> target_{[this](Model &) { startBone_ = endBone_ = kNoEnd; }};
    ObjectWatch<ISfxBase> endEffect_;
};

} // namespace kivo::world
