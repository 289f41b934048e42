#pragma once

#include "engine/world/sfx/SfxBase.h"
#include "engine/world/sfx/SkippingRandom.h"
#include "engine/world/space/ISceneListener.h"

#include <vector>

namespace kivo::world {

class SfxFileData;

// The effect of a file's root record. It keeps the clock and owns the effects of all other records, in two flat lists:
// those with a node, which the scene updates, and the control effects, which the group updates. A group nested in a
// file is an ordinary sub-effect: its lists stay empty, and it is neither looped nor endless.
class SfxGroup final : public SfxBase, public ISceneListener {
public:
    SfxGroup();

    // Called by the factory. The group must have a node.
    bool InitFromFile(SfxFileData &file, const SfxOptions &options);
    // Deletes a released group, and its sub-effects.
    void Destroy();
    // Forgets everything that the last user has set on the effect, so that SfxCache can give it to the next one.
    void ResetForReuse();

    const common::SharedString &GetFileName() const { return fileName_; }
    void SetFileName(const common::SharedString &name) { fileName_ = name; }
    // Also used for the effects that sub-effects create. `isAsync` is set only during creation.
    const SfxOptions &GetOptions() const { return options_; }
    // Time of the whole tree. The start times of the records refer to it.
    double GetClock() const { return clock_; }
    // By how much the clock advances in this frame.
    float GetTimeStep() const;
    // World-space velocity of the group's node, per second.
    const math3d::Vector3 &GetVelocity() const { return velocity_; }
    // The slower of the last two frames' velocities. Ignores teleports, which look like one very fast frame.
    const math3d::Vector3 &GetTravelVelocity() const;
    utils::Random &GetRandom() { return random_.Get(); }
    SkippingRandom &GetSkippingRandom() { return random_; }

    // For SfxBase. The group owns the effect from now on.
    void AddControlEffect(SfxBase &effect) { controls_.push_back(&effect); }
    void AddAttachedChild(SfxBase &effect, ISpaceNode &parent);

    bool InitFromData(const SfxBaseData &record, int level) override;
    void Release() override;
    void Update() override;
    void OnAttach(ISpaceNode &node) override;
    void OnDetach(ISpaceNode &node) override;
    void OnUnlinked(ISpaceNode &parent) override;
    void OnEnterScene(IScene &scene) override;
    void OnLeaveScene(IScene &scene) override;
    void OnSceneMoved(const math3d::Vector3 &offset) override { lastPosition_ += offset; }

    int GetLevel() const override { return options_.level; }
    void Restart() override;
    void Shutdown() override;
    void SetState(SfxState state) override;
    bool IsLoop() const override { return isLoop_; }
    void SetLoop(bool loop) override;
    void SetPlayRate(float rate) override;
    float GetPlayRate() const override { return playRate_; }
    // Sets the clock. A sub-effect whose start lies after that time waits for it.
    void SetCurTime(float time) override;
    void SetCurTimeDirectly(float time) override;
    int GetSubSfxCount() const override { return int(attached_.size() + controls_.size()); }
    ISfxBase *GetSubSfx(int index) const override;
    ISfxBase *GetSubSfxByName(const char *name) const override;
    void DisableSubSfxByType(SfxType type) override;
    utils::XmlDoc WriteDebugInfo(const utils::XmlDoc &parent) const override;

    // --- Forwarded to the sub-effects

    void SetPostProcessEnable(bool enable) override;
    void FreezeTransform(bool on) override;
    void SetAlphaPercent(float share) override;
    void SetFogEnable(bool enable) override;
    void SetCanMergeRender(bool canMerge) override;
    void SetPassKind(int kind) override;
    void Set2D(bool is2D) override;
    int GetParticleMaxCount() const override;
    void SetEmitterSpeed(const math3d::Vector3 &speed) override;
    void SetSpritePercent(float share) override;
    float GetSpritePercent() const override;
    void SetCollisionPlaneY(float y) override;
    void SetEndPos(const math3d::Vector3 &position) override;
    void GetEndPos(math3d::Vector3 &out) const override;
    void AttachEndPos(IModel *model, int socket, bool resetsEndPos) override;
    void AttachToBone(IModel *model, int startBone, int endBone) override;
    void DetachEndPos() override;
    void SetShakePercent(float share) override;
    void SetCustomShakeOffset(const math3d::Vector3 &offset) override;
    void SetControlFlag(bool forbidsShakes) override;
    void SetClusterTarget(IModel *model, int socket) override;
    void SetSoundPriority(int priority) override;
    void SetVolume(float volume) override;
    float GetVolume() const override;
    void SetPortal(int index, const math3d::Vector3 &normal, const math3d::Vector3 &point, bool followsModel) override;
    void UpdateGeometry(const math3d::Matrix &view, const math3d::Matrix &cameraWorld) override;

private:
    // Which sub-effects ForEachEffect calls, in this order.
    enum Reach { kAttached = 1, kAttachedFromLast = 2, kControls = 4, kAll = kAttached | kControls };

    struct ReleaseListener final : ISpaceNode::IListener {
        explicit ReleaseListener(SfxGroup &owner) : group(owner) {}
        void OnNodeRelease(ISpaceNode &) override { group.DetachChildNodes(); }

        SfxGroup &group;
    };

    ~SfxGroup() override;
    void AdvanceTime() override;
    void AfterUpdate() override;
    bool IsLifeOver() const override { return !isLoop_ && SfxBase::IsLifeOver(); }
    bool CanFinish() const override;
    void OnStateChanged(SfxState old) override;

    template <class Operation, class... Arguments>
    void ForEachEffect(int reach, Operation operation, const Arguments &...arguments) const;
    template <class Test>
    SfxBase *FindAttached(Test test) const;
    // Sub-effects that are not disabled start again in the next round of a loop.
    void ShutdownByType(SfxType type, bool disables) const;
    bool RollDisplayChance() const;
    void UpdateVelocity();
    void DetachChildNodes();

    double clock_ = 0;
    float playRate_ = 1;
    bool isLoop_ = false;
    bool hasLastPosition_ = false;
    math3d::Vector3 lastPosition_, velocity_, lastVelocity_;
    std::vector<SfxBase *> attached_, controls_;
    SkippingRandom random_;
    SfxOptions options_;
    common::Held<SfxFileData> file_;
    common::SharedString fileName_;
    ReleaseListener releaseListener_{*this};
};

} // namespace kivo::world
