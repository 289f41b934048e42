#pragma once

#include "engine/world/anim/AnimTypes.h"
#include "engine/world/model/Model.h"
#include "engine/world/model/PhysicsBones.h"
#include "engine/world/model/TriggerEx.h"
#include "engine/world/sfx/control/SpeedRequests.h"
#include "engine/world/space/ISceneListener.h"
#include "engine/world/track/ITrack.h"

namespace kivo::world {

class Animator;
class IAnimListener;
class MeshSkeletalData;
class MeshSkelSegment;
struct AnimTrigger;

// A character: meshes on one skeleton, which an Animator moves. Use the animator for everything that only concerns
// animations and bones. The functions here also take care of the node, the triggers, and attached objects. Playing is
// in ModelSkeletalPlay.cpp.
class ModelSkeletal final : public Model, public ISceneListener {
public:
    // Returns null if `object` is null, or not a model with a skeleton.
    static ModelSkeletal *Of(ISpaceObject *object) { return dynamic_cast<ModelSkeletal *>(Model::Of(object)); }

    explicit ModelSkeletal(const ModelOptions &options);
    ~ModelSkeletal() override;

    Animator &GetAnimPlayer() const { return *animator_; }
    // Call after a change through the animator. The next update then evaluates the bones, even if the model is not
    // visible.
    void MarkDirty() { isDirty_ = true; }

    // What moves the bones. Only one of them does at a time. Playing a clip ends a graph, and vice versa. Enabling
    // physics ends the clip, and none can start until physics is disabled. A graph is only paused, and continues after
    // that.
    enum class Mover { Clip, Graph, Physics };
    Mover GetMover() const;
    // Called before physics takes control of the bones, and before it gives them back.
    void OnPhysicsEnable(bool enable);

    // --- Playing. Playing or stopping an animation ends a running sequence

    // The model must be in a scene. A negative rate plays backwards.
    bool PlayAnimation(AnimIndex anim, PlayOptions options = {});
    bool PlayAnimSegment(const char *name, AnimTransit transit = {}, float rate = 1);
    bool PlayAnimGroup(const char *name, AnimTransit transit = {}, float rate = 1);
    bool PlayAnimGroupList(std::span<const AnimPlayRequest> members, AnimTransit transit = {}, float rate = 1);
    bool PlayAnimSeq(const char *name);
    // Stops everything that plays. The triggers of `anim`, or else of the current animation, are notified.
    void StopAnimation(AnimIndex anim = kNoAnim);
    // See SkeletalAnim::SetTime. Root motion continues from where the node is.
    void SetAnimTime(float milliseconds, AnimIndex anim = kNoAnim) { Seek(milliseconds, anim, false); }
    // For callers that set the time in every frame, such as effects. Root motion also moves the node to its position at
    // that time.
    void ShowAnimTime(float milliseconds) { Seek(milliseconds, kNoAnim, true); }
    void SetAnimRate(float rate, AnimIndex anim = kNoAnim);
    // A second speed factor, in addition to the rate that scripts set with SetAnimRate. It is set by the effect or
    // model to which this model belongs. 0 pauses the model.
    void SetPlayRate(float rate) { playRate_ = std::max(rate, 0.f); }
    // These only apply to the next frame.
    SpeedRequests &GetSpeedRequests() { return speedRequests_; }
    void SetAnimLoop(bool loop);
    // Returns where one cycle of the root motion leads. False if the animation has none.
    bool GetAccumMatrix(AnimIndex anim, math3d::Matrix &out) const;
    // True only in the frame in which the last item of the sequence has ended.
    bool IsAnimSeqEnded() const { return hasSeqEnded_; }
    // Evaluates the bones only in every n-th frame. Time advances in all frames.
    void SetUpdateFreq(int frequency) { updateFrequency_ = std::max(frequency, 1); }

    // Whether skinning on the CPU also updates normals and tangents.
    void SetEnableNormalUpdate(bool enable) { updatesNormals_ = enable; }
    bool GetNormalUpdate() const { return updatesNormals_; }

    // Remove a listener before you delete it.
    void AddAnimListener(IAnimListener &listener) { animListeners_.push_back(&listener); }
    void RemoveAnimListener(IAnimListener &listener) { std::erase(animListeners_, &listener); }

    // --- Triggers: ModelSkeletalTriggers.cpp

    // Fires all triggers that the description contains for the animation, regardless of their time.
    void FireAnimTriggers(AnimIndex anim);
    void NotifyAnimStopped(AnimIndex anim);
    // Sets the cache mode of the animation's keys, and creates the objects of its triggers in advance.
    void CacheAnimation(AnimIndex anim, AnimCacheMode mode);
    void PauseSound(bool paused);
    void AddRuntimeTrigger(TriggerRequest order);
    // Removes triggers of scripts. Without `event`, removes all of the animation. If `socket` is ModelBinding::kNone,
    // removes the triggers of all sockets. Their effects keep playing.
    void ClearTrigger(AnimIndex anim, const char *event, uint16_t socket);
    // Ends their effects as well, like a change of animation.
    void ClearAllTriggers();

    // --- Bones

    // If `time` is not -1, returns the matrix at that time of the current animation. False if there is no such bone.
    bool GetBoneMatrix(uint32_t bone, math3d::Matrix &out, BoundsSpace space, float time = -1);
    void SetBoneMatrix(uint32_t bone, const math3d::Matrix &world);
    // `bindType` contains bits of Inherit::kPlacement; if there are none, all apply. With 8 added, the object keeps its
    // own position.
    ISpaceNode *AttachToBone(ISpaceObject *object, uint32_t bone, uint32_t bindType);
    // Advances only the bones by one frame, even if they are not visible.
    void UpdateBone();
    // Updates the bounds and the attached objects. Call when the pose has changed.
    void OnPoseChanged();
    // Call when the model or its coarse model becomes visible again. Evaluates the bones, but does not advance the time
    // or fire events.
    void RefreshPose();
    // Copies the pose from the bones of the same names. No animation may be playing here.
    void CopyPose(const ModelSkeletal &other);
    // Makes this model the coarse model of the character whose node is the parent of its own.
    void SetAsCoarseModel() { isCoarseModel_ = true; }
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
    // Moves the box like the bounding bone has moved since the bind pose.
    AABB TransformByBoundingBone(AABB box) const;
    void RefreshSegments();

    template <class Start>
    bool Play(Start start);
    bool IsHeldByPhysics() const;
    void Seek(float milliseconds, AnimIndex anim, bool takesNodeAlong);
    void PlayRootTrack();
    void AdaptRootTrack(ITrack &track) const;
    bool IsOnRootTrack() const;
    // True if the model is attached to another object. Scripts then decide where it is.
    bool IsAttachedToObject() const;
    void StopRootTrack();
    void PlayInChildren(PlayOptions options);
    bool StartNextSeqItem();
    void StepSequence();

    void StepAnimator(bool withPose);
    void StepTriggers();
    void OnAnimChanged(AnimIndex previous);
    void OnAnimStopped(AnimIndex anim);
    // Does the same for layers, which play on top of the current animation.
    void OnLayersChanged();
    void RecordEndedLayers();
    void EndLayerTriggers(AnimIndex anim, bool AnimTrigger::*responds);
    // Ends the triggers of scripts whose animations do not play any more.
    void EndRuntimeTriggers();
    bool Plays(AnimIndex anim) const;
    template <class Visit>
    void ForEachTrigger(Visit visit);
    template <class Visit>
    void ForEachTriggerOf(AnimIndex anim, Visit visit);
    template <class Visit>
    void ForEachRuntimeTrigger(Visit visit);

    void SetTimeScale(float timeScale);
    void OnSpeedChanged(float rate);

    std::shared_ptr<Animator> animator_;
    float playRate_ = 1;
    SpeedRequests speedRequests_;
    int updateFrequency_ = 1;
    bool isDirty_ = true;
    bool updatesNormals_;
    bool hasAnimEnded_ = false; // and its triggers have been notified
    // The layers that the last play has put on top of the current animation, including those that have ended.
    struct Layer {
        AnimIndex anim;
        bool hasEnded = false; // and its triggers have been notified
    };
    std::vector<Layer> layers_;
    bool hasSeqEnded_ = false;
    bool isCoarseModel_ = false;
    common::Held<ITrack> rootTrack_; // moves the node with the current animation
    std::vector<TriggerEx::Pointer> runtimeTriggers_;
    std::vector<IAnimListener *> animListeners_;
    PhysicsBones physicsBones_{*this};

    const AnimSeq *seq_ = nullptr; // the running sequence, or null
    uint16_t seqSet_ = 0;
    size_t nextSeqItem_ = 0;
    float seqItemTime_ = 0;
};

} // namespace kivo::world
