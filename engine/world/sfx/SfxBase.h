#pragma once

#include "engine/world/sfx/ISfxBase.h"
#include "engine/world/space/SceneMemory.h"
#include "engine/world/space/VisibleObject.h"

#include <algorithm>

namespace kivo::world {

class ICamera;
class SfxBaseData;
class SfxGroup;

// Share of a ribbon's points that is kept at a quality level: all at the highest, half at the lowest.
inline float GetLevelShare(int level) { return float(std::clamp(level, 0, 4) + 4) / 8; }

// Base class of all effects: the state machine, the clock and the track. On its own it is the kind Dummy. To add a
// kind, derive from it, override the hooks at the end and add a row to SfxKinds.cpp (see docs/effects.md).
//
// The top group owns all sub-effects and keeps them in memory as long as itself, so they may hold plain pointers to
// each other. If a script destroys a sub-effect's node, the effect is shut down and the group skips it.
class SfxBase : public VisibleObject<ISfxBase>, public SceneMemory {
public:
    explicit SfxBase(SfxType type = SfxType::Dummy);
    static SfxBase *Of(ISfxBase *effect) { return static_cast<SfxBase *>(effect); }
    static int GetLiveCount();

    // Overrides call their base class first, which also creates the effects of the child records. If any of them
    // returns false, the whole file's effect is not created.
    virtual bool InitFromData(const SfxBaseData &record, int level);

    // The record that the effect was made from. It is shared by all effects of the file. Each kind asks for its own
    // record class: GetRecord<SpriteFxData>().
    template <class Record = SfxBaseData>
    const Record &GetRecord() const {
        return static_cast<const Record &>(*record_);
    }
    // The scene that the effect is in, and its active camera; null if there is none. An effect without a node is in the
    // scene of its group.
    IScene *GetScene() const;
    ICamera *GetSceneCamera() const;
    bool IsPlaying() const { return state_ == SfxState::Active || state_ == SfxState::ShuttingDown; }
    // Time divided by life span; above 1 after the end of the life span. Without a life span: 0 at the start, then 1.
    double LifeFraction() const { return lifeSpan_ > 0 ? curTime_ / lifeSpan_ : curTime_ > 0; }

    // Call after giving the game an event for this effect. All its events are removed when it is released or cached.
    void SetHasEvents() { hasEvents_ = true; }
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

    // --- Hooks called by the group

    // Resets everything that users of the effect may change to the record's values. Called after creation, and before
    // SfxCache hands the effect to another user. Parents come first, because a render level applies to everything
    // below.
    virtual void TakeDefaults();
    // Called when the whole tree exists: the place to look up other effects of the group.
    virtual void UpdateForces() {}
    // Release what the effect controls. DetachTargets is called when the group loses its node, DetachTargetsAtExit when
    // the group leaves its scene or its node's parent.
    virtual void DetachTargets() {}
    virtual void DetachTargetsAtExit() { DetachTargets(); }
    // Called before drawing, with the camera's world-to-view matrix and its inverse.
    virtual void UpdateGeometry(const math3d::Matrix & /*view*/, const math3d::Matrix & /*cameraWorld*/) {}
    // Called once, when no frame draws the effect any more, or after InitFromData has failed. The other sub-effects
    // still exist, and so does the node unless a script has destroyed it.
    virtual void ReleaseResources() {}

protected:
    ~SfxBase() override;

    // --- Hooks called every frame (hot path)

    // Whether to update the effect in this frame. Skips what has ended or is hidden.
    virtual bool ShouldAdvance() { return state_ != SfxState::Shutdown && IsVisible(); }
    // Updates the time from the group's clock, and the state from the time.
    virtual void AdvanceTime();
    virtual void AfterUpdate();
    virtual bool IsLifeOver() const { return curTime_ > lifeSpan_ && curTime_ > 0 && !isEndless_; }
    // False keeps the effect in ShuttingDown, for instance while particles are alive.
    virtual bool CanFinish() const { return true; }
    virtual void OnStateChanged(SfxState /*old*/) {}
    virtual void OnAlphaChanged() {}

    // --- Hooks of drawn effects

    virtual bool CanMergeRender() const { return false; }
    virtual void UpdateBounds() {}
    // Selects a debug view (SfxFactory::passKind). Looks up the techniques again even if the kind stays the same.
    virtual void SetPassKind(int) {}

    void OnLookChanged() final { UpdateAlpha(); }
    void Advance();
    // Derives the state from the time.
    void StepState();
    void StopNodeTrack();
    // Converts a count that comes from a file, limited to `maxCount`. If it is cut, a warning names the effect and
    // `what`.
    uint32_t ClampCount(float wanted, uint32_t maxCount, const char *what) const;

    // Members that every frame reads are kept together, for the cache.
    SfxState state_ = SfxState::Inactive;
    float startTime_ = 0; // on the top group's clock
    double curTime_ = 0;  // since its own start; double, because endless effects run for days
    float lifeSpan_ = 0;
    bool isEndless_ = false;
    bool is2D_ = false;
    bool mayMerge_ = true;
    bool isReleased_ = false;
    bool isDisabled_ = false; // stays shut down until it is restarted
    float alphaPercent_ = 1;  // own alpha times the object's opacity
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
    const SfxBaseData *record_ = nullptr; // owned by the file, which the top group keeps alive
    SfxBase *parent_ = nullptr;
    double stopTime_ = -1;
};

} // namespace kivo::world
