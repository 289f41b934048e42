#pragma once

#include "engine/world/anim/AnimTypes.h"
#include "engine/world/model/Model.h"
#include "engine/world/model/PhysicsBones.h"
#include "engine/world/model/TriggerEx.h"
#include "engine/world/sfx/control/SpeedRequests.h"
#include "engine/world/space/ISceneFollower.h"
#include "engine/world/track/ITrack.h"

namespace kivo::world {

class Animator;
class IAnimListener;
class MeshSkeletalData;
class MeshSkelSegment;
struct AnimTrigger;

// A character: meshes on one skeleton, which its animator moves. Questions about animations and bones go to that; what
// also concerns the node, the triggers or the carried objects is asked here. Its plays are in ModelSkeletalPlay.cpp.
class ModelSkeletal final : public Model, public ISceneFollower {
public:
    // Null for null, and for a model without a skeleton.
    static ModelSkeletal *Of(ISpaceObject *object) { return dynamic_cast<ModelSkeletal *>(Model::Of(object)); }

    explicit ModelSkeletal(const ModelOptions &options);
    ~ModelSkeletal() override;

    Animator &GetAnimPlayer() const { return *animator_; }
    // After a change through the player: the next update evaluates the bones, seen or not.
    void MarkDirty() { isDirty_ = true; }

    // What moves its bones, one at a time. A clip and a graph end each other. Physics ends the clip and lets none
    // begin; the graph rests meanwhile, and then goes on.
    enum class Mover { Clip, Graph, Physics };
    Mover GetMover() const;
    // Told before physics takes the bones, and before it gives them back.
    void OnPhysicsEnable(bool enable);

    // --- Playing. Each ends a running sequence

    // It has to be in a scene. A negative rate plays backwards.
    bool PlayAnimation(AnimIndex anim, PlayOptions options = {});
    bool PlayAnimSegment(const char *name, AnimTransit transit = {}, float rate = 1);
    bool PlayAnimGroup(const char *name, AnimTransit transit = {}, float rate = 1);
    bool PlayAnimGroupList(std::span<const AnimPlayRequest> members, AnimTransit transit = {}, float rate = 1);
    bool PlayAnimSeq(const char *name);
    // Whatever plays; the triggers of that animation hear of it.
    void StopAnimation(AnimIndex anim = kNoAnim);
    // As SkeletalAnim::SetTime. He goes on from where he stands.
    void SetAnimTime(float milliseconds, AnimIndex anim = kNoAnim) { Seek(milliseconds, anim, false); }
    // For who shows him at one time after another, as an effect does: his root motion leads him to where he is then.
    void ShowAnimTime(float milliseconds) { Seek(milliseconds, kNoAnim, true); }
    void SetAnimRate(float rate, AnimIndex anim = kNoAnim);
    // Beside that rate, which is the scripts': the effect that shows this model runs so fast. At 0 it stands still.
    void SetPlayRate(float rate) { playRate_ = std::max(rate, 0.f); }
    // For this model's next frame.
    SpeedRequests &GetSpeedRequests() { return speedRequests_; }
    void SetAnimLoop(bool loop);
    // Where one cycle of its pivot track leads; false without one.
    bool GetAccumMatrix(AnimIndex anim, math3d::Matrix &out) const;
    // Only in the frame in which its last item has run out.
    bool IsAnimSeqEnded() const { return hasSeqEnded_; }
    // The bones are evaluated in every so many frames; time passes in all.
    void SetUpdateFreq(int frequency) { updateFrequency_ = std::max(frequency, 1); }

    // Whether skinning on the CPU also turns normals and tangents.
    void SetEnableNormalUpdate(bool enable) { updatesNormals_ = enable; }
    bool GetNormalUpdate() const { return updatesNormals_; }

    // Borrowed.
    void AddAnimListener(IAnimListener &listener) { animListeners_.push_back(&listener); }
    void RemoveAnimListener(IAnimListener &listener) { std::erase(animListeners_, &listener); }

    // --- Triggers: ModelSkeletalTriggers.cpp

    // All that the description has for the animation, whatever its time.
    void FireAnimTriggers(AnimIndex anim);
    void NotifyAnimStopped(AnimIndex anim);
    // Its keys, and the objects of its triggers.
    void CacheAnimation(AnimIndex anim, AnimCacheMode mode);
    void PauseSound(bool paused);
    void AddRuntimeTrigger(TriggerOrder order);
    // Without an event, all of the animation; the socket may be ModelBinding::kNone for all. Their effects play on.
    void ClearTrigger(AnimIndex anim, const char *event, uint16_t socket);
    // Their effects stop as at a change of animation.
    void ClearAllTriggers();

    // --- Bones

    // With a time other than -1, as it would be then in the current animation. False when there is no such bone.
    bool GetBoneMatrix(uint32_t bone, math3d::Matrix &out, BoundsSpace space, float time = -1);
    void SetBoneMatrix(uint32_t bone, const math3d::Matrix &world);
    // The bind type has the bits of Inherit::kPlacement, none for all; with 8 the object keeps its own position.
    ISpaceNode *AttachToBone(ISpaceObject *object, uint32_t bone, uint32_t bindType);
    // A frame's step of the bones alone, whether they are seen or not.
    void UpdateBone();
    // Brings bounds and carried objects to the pose.
    void OnPoseChanged();
    // For who is seen again, himself or by his coarse form. It steps no clock and fires no event.
    void CatchUpWithAnimation();
    // That of its namesakes among the other's bones. Nothing may play here.
    void TakePose(const ModelSkeletal &other);
    // It is the coarse form of the character whose node bears its own.
    void SetStandingIn() { standsIn_ = true; }
    void UpdateShadowRound();

    // --- Model

    bool AddMeshData(MeshData &data) override;
    void ReleaseResources() override;
    void OnAttach(ISpaceNode &node) override;
    void OnDetach(ISpaceNode &node) override;
    void OnEnterScene(IScene &scene) override;
    void OnLeaveScene(IScene &scene) override;
    void OnSceneMoved(const math3d::Vector3 &offset) override;
    bool NeedsUpdate() const override { return true; }
    void Update() override;
    render::IRenderContext *GetSettledDraw(const render::ILightUsage *) override { return nullptr; }
    IPhysicsBones *GetPhysicsBones() override { return &physicsBones_; }
    bool PrepareRender() override;
    void Render(render::ISceneContext &context, RenderPass pass) override;
    AABB GetBoundingBox(BoundsSpace space) const override;
    AABB GetSubmeshBoundingRadius(uint32_t submesh, BoundsSpace space) const override;
    bool GetAttachmentMatrix(Mode mode, uint16_t index, math3d::Matrix &out) override;

private:
    std::unique_ptr<MeshSegment> CreateSegment(MeshData &data) override;
    bool CanAddMesh(const MeshData &data) override;
    void OnMeshesChanged() override;
    void OnShown(bool isVisible) override;
    void OnSocketsRemoved(uint32_t first, uint32_t count) override;
    math3d::Matrix GetLocalSocketMatrix(uint32_t socket) const override;

    MeshSkelSegment &GetSkelSegment(uint32_t mesh) const;
    MeshSkeletalData &GetSkelData(uint32_t mesh) const;
    // Moves it as the bounding bone has moved from the bind pose.
    AABB FollowBoundingBone(AABB box) const;
    void RefreshSegments();

    template <class Start>
    bool Play(Start start);
    bool IsHeldByPhysics() const;
    void Seek(float milliseconds, AnimIndex anim, bool takesNodeAlong);
    void PlayRootTrack();
    void AdaptRootTrack(ITrack &track) const;
    bool IsOnRootTrack() const;
    // By another object, at a place that a script has given him.
    bool IsCarried() const;
    void StopRootTrack();
    void PlayInChildren(PlayOptions options);
    bool StartNextSeqItem();
    void StepSequence();

    void StepAnimator(bool withPose);
    void StepTriggers();
    void OnAnimChanged(AnimIndex previous);
    void OnAnimStopped(AnimIndex anim);
    // The same for what has been laid over the current animation.
    void OnLayersChanged();
    void NoteEndedLayers();
    void EndLayerTriggers(AnimIndex anim, bool AnimTrigger::*responds);
    // Those of scripts whose animations do not play any more.
    void EndRuntimeTriggers();
    bool Plays(AnimIndex anim) const;
    template <class Visit>
    void ForEachTrigger(Visit visit);
    template <class Visit>
    void ForEachTriggerOf(AnimIndex anim, Visit visit);
    template <class Visit>
    void ForEachRuntimeTrigger(Visit visit);

    void SetPace(float pace);
    void OnSpeedChanged(float rate);

    std::shared_ptr<Animator> animator_;
    float playRate_ = 1;
    SpeedRequests speedRequests_;
    int updateFrequency_ = 1;
    bool isDirty_ = true;
    bool updatesNormals_;
    bool hasAnimEnded_ = false; // and its triggers have heard of it
    // What the last play has laid over the current animation, also when that has ended and is gone.
    struct Layer {
        AnimIndex anim;
        bool hasEnded = false; // and its triggers have heard of it
    };
    std::vector<Layer> layers_;
    bool hasSeqEnded_ = false;
    bool standsIn_ = false;
    common::Held<ITrack> rootTrack_; // of the current animation, on the node
    std::vector<TriggerEx::Pointer> runtimeTriggers_;
    std::vector<IAnimListener *> animListeners_;
    PhysicsBones physicsBones_{*this};

    const AnimSeq *seq_ = nullptr; // that runs
    uint16_t seqSet_ = 0;
    size_t nextSeqItem_ = 0;
    float seqItemTime_ = 0;
};

} // namespace kivo::world
