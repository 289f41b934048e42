#pragma once

#include "engine/world/sfx/ISfxBase.h"
#include "engine/world/space/SceneMemory.h"
#include "engine/world/space/VisibleObject.h"

#include <algorithm>

namespace kivo::world {

class ICamera;
class SfxBaseData;
class SfxGroup;

// Of the points that a ribbon has at the highest level: half at the lowest.
inline float GetLevelShare(int level) { return float(std::clamp(level, 0, 4) + 4) / 8; }

// What all kinds of effects share: the four states, the time, the track. A bare one is the kind Dummy. A kind derives
// from it, overrides the hooks at the end, and has a row in SfxKinds.cpp (docs/effects.md).
//
// A sub-effect belongs to the top group and lies in memory for as long as that does, so sub-effects may point to each
// other. A script can destroy a sub-effect's node: the effect is then shut down, and the group passes it over.
class SfxBase : public VisibleObject<ISfxBase>, public SceneMemory {
public:
    explicit SfxBase(SfxType type = SfxType::Dummy);
    static SfxBase *Of(ISfxBase *effect) { return static_cast<SfxBase *>(effect); }
    static int GetLiveCount();

    // Every kind calls its base's first, which makes the effects of the child records. False fails the whole file.
    virtual bool InitFromData(const SfxBaseData &record, int level);

    // Shared by all effects of the file. A kind asks for its own class: GetRecord<SpriteFxData>().
    template <class Record = SfxBaseData>
    const Record &GetRecord() const {
        return static_cast<const Record &>(*record_);
    }
    // The scene that its node is in, or for a control effect its group's; and that scene's active camera. Or null.
    IScene *GetScene() const;
    ICamera *GetSceneCamera() const;
    bool IsPlaying() const { return state_ == SfxState::Active || state_ == SfxState::ShuttingDown; }
    // The time over the life span, above 1 when it has outlived that. Without a life span: 0 at first, then 1.
    double LifeFraction() const { return lifeSpan_ > 0 ? curTime_ / lifeSpan_ : curTime_ > 0; }

    // The game's queue holds an event that belongs to it. All of them go when it is released or cached.
    void NoteEvent() { hasEvents_ = true; }
    void DropEvents();

    // --- ISpaceObject

    void Release() override;
    const char *GetTypeName() const final { return "Sfx"; }
    uint32_t GetTypeId() const final { return TypeId::kSfx; }
    common::SharedString GetResName() const override;
    bool NeedsUpdate() const final { return true; }
    void Update() override;
    void OnDetach(ISpaceNode &node) override;
    float GetSortDistance(const math3d::Vector3 &eye) const override;

    // --- ISfxBase

    SfxType GetSfxType() const final { return type_; }
    int GetLevel() const override { return SfxLevel::kHigh; }
    int GetRecordLevel() const final;
    void Restart() override;
    void Shutdown() override { SetState(SfxState::Shutdown); }
    SfxState GetState() const final { return state_; }
    void SetState(SfxState state) override;
    float GetLifeSpan() const final { return lifeSpan_; }
    bool IsEndless() const final { return isEndless_; }
    void SetPlayRate(float rate) override;
    float GetPlayRate() const override;
    void SetCurTime(float time) override;
    void SetCurTimeDirectly(float time) override { curTime_ = time; }
    double GetCurTime() const final { return curTime_; }
    float GetStopElapsed() const final;
    bool GetWorldBounds(math3d::Vector3 &min, math3d::Vector3 &max, const math3d::Matrix *transform) const override;
    IModel *GetParentModel() const final;
    void FreezeTransform(bool on) override;
    void SetAlphaPercent(float share) override {
        ownAlpha_ = share;
        UpdateAlpha();
    }
    float GetAlphaPercent() const final { return ownAlpha_; }
    void SetCanMergeRender(bool canMerge) override { mayMerge_ = canMerge; }
    void Set2D(bool is2D) override { is2D_ = is2D; }
    bool Is2D() const final { return is2D_; }
    utils::XmlDoc WriteDebugInfo(const utils::XmlDoc &parent) const override;

    // --- Hooks that the group calls

    // What its bearer may change, as the record has it: at first, and for its next bearer. Parents come first, for a
    // render level reaches all below.
    virtual void TakeDefaults();
    // The whole tree stands: an effect finds the others that it works on.
    virtual void UpdateForces() {}
    // The group loses its node, its node's parent or its scene: an effect lets go of what it controls.
    virtual void DetachTargets() {}
    virtual void DetachTargetsAtExit() { DetachTargets(); }
    // For a camera: the way from the world into its view, and back.
    virtual void UpdateGeometry(const math3d::Matrix & /*view*/, const math3d::Matrix & /*cameraWorld*/) {}
    // Once, when nothing draws it any more, and also after InitFromData has failed. The other sub-effects are still
    // there; its node is too, unless a script has destroyed that.
    virtual void ReleaseResources() {}

protected:
    ~SfxBase() override;

    // --- Hooks of a frame. Hot

    // Not finished, and visible. Asked in every update of the scene.
    virtual bool ShouldAdvance() { return state_ != SfxState::Shutdown && IsVisible(); }
    // Takes the time from the group, and the state from the time.
    virtual void AdvanceTime();
    virtual void AfterUpdate();
    virtual bool IsLifeOver() const { return curTime_ > lifeSpan_ && curTime_ > 0 && !isEndless_; }
    // False keeps it in ShuttingDown.
    virtual bool CanFinish() const { return true; }
    virtual void OnStateChanged(SfxState /*old*/) {}
    virtual void OnAlphaChanged() {}

    // --- Hooks of the kinds that are drawn

    virtual bool CanMergeRender() const { return false; }
    virtual void UpdateBounds() {}
    // Also takes the techniques anew that this is drawn with.
    virtual void SetPassKind(int) {}

    void OnLookChanged() final { UpdateAlpha(); }
    void Advance();
    // Takes the state from the time.
    void StepState();
    void StopNodeTrack();
    // A count that a file has led to, but no more than `most`; then the log is told of what.
    uint32_t CutCount(float wanted, uint32_t most, const char *what) const;

    // What a frame reads stands together.
    SfxState state_ = SfxState::Inactive;
    float startTime_ = 0; // on the top group's clock
    double curTime_ = 0;  // since its own start; an endless one lasts for days
    float lifeSpan_ = 0;
    bool isEndless_ = false;
    bool is2D_ = false;
    bool mayMerge_ = true;
    bool isReleased_ = false;
    bool isDisabled_ = false; // stays shut down until it is restarted
    float alphaPercent_ = 1;  // with what fading leaves of it
    SfxGroup *root_ = nullptr;

private:
    friend class SfxGroup;

    bool CreateChild(const SfxBaseData &record, int level);
    bool CreateTrack();
    ISpaceNode *GetNearestNode() const;
    ITrack *GetNodeTrack() const;
    void SeekNodeTrack(float time, bool plays);
    void ChangeState(SfxState state);
    void UpdateAlpha() {
        const float alpha = ownAlpha_ * GetOpacity();
        if (std::exchange(alphaPercent_, alpha) != alpha) OnAlphaChanged();
    }

    float ownAlpha_ = 1;
    const SfxType type_;
    bool hasEvents_ = false;
    const SfxBaseData *record_ = nullptr; // the top group holds its file
    SfxBase *parent_ = nullptr;
    double stopTime_ = -1;
};

} // namespace kivo::world
