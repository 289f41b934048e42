#pragma once

#include "engine/world/model/IModel.h"
#include "engine/world/model/MeshMotion.h"
#include "engine/world/model/MeshRenderer.h"
#include "engine/world/model/ModelOptions.h"
#include "engine/world/space/SceneMemory.h"
#include "engine/world/space/VisibleObject.h"

namespace kivo::world {

class MeshData;
class ModelCollision;
class ModelLod;
class ModelShadowSet;
class SpaceNode;
struct BoundObjectKey;
struct SocketData;
struct SocketObjectData;

// A model without a skeleton, and base class of ModelSkeletal. ModelFactory creates and deletes it. The members that
// every frame uses come first; those that few models need are created at their first use. Model.cpp contains the life
// cycle and the drawing.
class Model : public VisibleObject<IModel>, public IAttachmentHost, public SceneMemory {
public:
    static Model *Of(ISpaceObject *object) { return static_cast<Model *>(AsModel(object)); }

    explicit Model(const ModelOptions &options = {});
    ~Model() override;

    // --- For ModelFactory

    // Like AddMesh, but without the checks that a first mesh does not need. `data` must be loaded.
    virtual bool AddMeshData(MeshData &data);
    // Creates the ragdoll or vehicle that the base mesh describes, if there is one.
    void CreatePhysics();
    void SetSerial(int32_t serial) { serial_ = serial; }
    // Releases everything that the model refers to. Can be called more than once.
    virtual void ReleaseResources();

    // --- For the rest of the world

    int32_t GetSerial() const { return serial_; }
    IScene *GetScene() const { return GetSpaceNode() ? GetSpaceNode()->GetScene() : nullptr; }
    MeshRenderer &GetMeshRenderer() { return renderer_; }
    // Returns null if `mesh` is out of range.
    MeshSegment *GetSegment(uint32_t mesh) const { return mesh < segments_.size() ? segments_[mesh].get() : nullptr; }
    SocketData *GetSocket(uint32_t socket) const;
    // True if the model is neither transparent nor faded.
    virtual bool IsOpaque();

    // Adds these instances to a shadow map; -1 is the model itself. The model must have a node. Hot path.
    void RenderShadow(render::ISceneContext &map, std::span<const int32_t> instances);
    // Null until a shadow has been added.
    ModelShadowSet *GetPlanarShadows() const;

    // --- Sockets, numbered through all meshes: ModelSockets.cpp

    // -1 when there is none.
    int GetSocketIndex(std::string_view name) const;
    // False when there is none.
    bool GetSocketMatrix(uint32_t socket, math3d::Matrix &out, BoundsSpace space);
    // Attaches the object and returns its node. Returns null and logs an error if that fails. `slot` may be
    // ModelBinding::kNone. `flagsOverride` contains bits of Inherit, and is ignored if it is 0. It can only clear bits
    // of the socket's bind type, not add any.
    ISpaceNode *AttachToSocket(ISpaceObject *object, uint32_t socket, uint16_t slot, uint32_t flagsOverride);
    bool GetAttachmentMatrix(Mode mode, uint16_t index, math3d::Matrix &out) override;

    // --- Objects that the mesh descriptions define for sockets: ModelSocketObjects.cpp

    // Returns null if there is no such socket or slot.
    SocketObjectData *GetBoundObject(uint32_t socket, uint16_t slot) const;
    // Returns the object in the slot. If `make` is true, creates a missing one. Null if there is none yet.
    ISpaceObject *GetSocketObj(uint32_t socket, uint16_t slot, bool make);
    // Creates the object in advance and puts it into the ModelCache.
    void CreateSocketObj(uint32_t socket, uint16_t slot);
    // Moves the object from the socket into the ModelCache.
    void ReleaseSocketObj(uint32_t socket, uint16_t slot);
    // Also applies to all models of the mesh that are created later.
    void ActiveSocketBoundObj(uint32_t socket, uint16_t slot, bool active);
    // If `onSockets` is true, this also applies to the objects on sockets, and to those that are created later.
    void EnablePostProcess(bool enable, bool onSockets);
    // Applies that setting to an object on a socket.
    void PropagatePostProcess(ISpaceObject *object) const;
    // Without a skeleton, the level is limited to that of the world.
    int GetEffectLevel() const;
    void SetEffectLevel(int level) { options_.effectLevel = level; }
    // True if missing objects are loaded in the background, without waiting for them.
    bool LoadsInBackground() const;

    // The clock for vertex frames or for the tracks of sub-meshes. Uses the first mesh that has them. Null if there is
    // none.
    utils::PlayClock *GetAnimClock(AnimType type) const;
    bool NeedsUpdate() const override { return hasMotion_ || hasBoundObjects_; }
    void Update() override;

    // --- ISpaceObject and IVisibleObject

    void Release() override;
    const char *GetTypeName() const override { return "Model"; }
    uint32_t GetTypeId() const override { return TypeId::kModel; }
    common::SharedString GetResName() const override;
    void OnAttach(ISpaceNode &node) override;
    void OnEnterScene(IScene &scene) override;
    void OnLeaveScene(IScene &scene) override;
    void OnMoved() override;
    void SetRenderLevel(int level) override;
    void SetAffectByCamera(bool affected) override;
    void SetPostProcessEnable(bool enable) override;
    bool IsTransparent() override;
    // Does not need a scene. Without a node, the model is at the origin.
    bool PrepareRender() override;
    void UpdateLights(render::ILightUsage *lights) override;
    void Render(render::ISceneContext &context, RenderPass pass) override;
    void RenderExtra(render::ISceneContext &context) override;

    // --- IModel

    void SetFlag(uint32_t flags) override;
    uint32_t GetFlag() const override { return flags_; }
    IModel *CopyModel(bool naturalChildren) override;
    void SetDetourAttr(int32_t type) override { detourAttr_ = type; }
    int32_t GetDetourAttr() const override { return detourAttr_; }
    void SetDetourFlag(int32_t area) override { detourFlag_ = area; }
    int32_t GetDetourFlag() const override { return detourFlag_; }
    void SetEnvName(const char *uuid) override;
    const char *GetEnvName() const override;
    void SetVegHitterEnable(bool enable) override;
    void SetVegHitterRadius(float radius) override;
    render::IRenderContext *GetSettledDraw(const render::ILightUsage *lights) override;
    bool WatchDraw() override;
    void OnNodeFlagsChanged() override { renderer_.InvalidateStates(); }

    // --- IModelMeshes

    bool AddMesh(SharedObject *meshData) override;
    bool AddMeshFile(const char *path) override;
    bool RemoveMesh(const char *path) override;
    uint32_t GetMeshCount() const override { return uint32_t(segments_.size()); }
    int GetMeshByName(const char *path) const override;
    IMeshData *GetMeshData(uint32_t mesh) const override;
    bool IsSkeletal() const override;
    uint32_t GetSocketCount() const override;
    uint32_t GetSubmeshCount() const override { return uint32_t(renderer_.GetRenderRecords().size()); }
    const char *GetSubmeshName(uint32_t submesh) const override;
    int GetSubmeshIndex(const char *name) const override;
    void SetSubmeshVisible(uint32_t submesh, bool visible) override;
    bool GetSubmeshVisible(uint32_t submesh) const override;
    const SubMeshRange *GetSubmeshRange(uint32_t submesh) const override;
    AABB GetBoundingBox(BoundsSpace space) const override;
    AABB GetSubmeshBoundingRadius(uint32_t submesh, BoundsSpace space) const override;
    AABB GetVertexBounding() override;
    bool GetVertexBoundingBox(math3d::Vector3 &min, math3d::Vector3 &max, const math3d::Matrix *extra) override;
    uint32_t GetVertexCount() const override;
    uint32_t GetUVChannelCount() const override;
    std::span<const uint16_t> GetIndexData() const override;

    // --- IModelMaterials

    render::IMaterialGroup &GetMaterialGroup() override { return renderer_.GetMaterialGroup(); }
    render::IMaterial *GetSubMaterial(uint32_t submesh) const override;
    void SetMacro(const char *name, const char *value) override { renderer_.SetMacro(name, value); }
    void SetBlendMode(int mode) override;
    std::optional<int> GetBlendMode() const override;
    void SetAlpha(int alpha) override;
    std::optional<int> GetAlpha() const override;
    void SetRTModel(bool writesAlpha) override;
    bool IsRTModel() const override { return writesAlpha_; }
    void SetCastShadow(bool casts) override { SetNodeFlag(NodeFlag::kCastsShadow, casts); }
    bool IsCastShadow() const override { return HasNodeFlag(NodeFlag::kCastsShadow); }
    void SetReceiveShadow(bool receives) override;
    bool IsReceiveShadow() const override { return HasNodeFlag(NodeFlag::kReceivesShadow); }
    void SetDecalReceivable(bool receives) override { SetNodeFlag(NodeFlag::kReceivesDecals, receives); }
    bool IsDecalReceivable() const override { return HasNodeFlag(NodeFlag::kReceivesDecals); }
    void SetFogEnable(bool enable) override;
    bool IsFogEnable() const override { return hasFog_; }
    void ShowExtTechnique(int32_t kind, bool on) override;
    render::IParamTable *SetExtTechniqueVar(int32_t kind) override;
    void EnableRendererColor(bool enable) override;
    void SetRendererColor(math3d::Color32 color) override;
    void SetRendererOption(bool option) override;

    // --- IModelLighting

    void SetLightChannel(int32_t channels) override;
    int32_t GetLightChannel() const override { return lightChannel_; }
    void UseNearestLight(bool use) override;
    bool IsUseNearestLight() const override { return usesNearestLight_; }
    bool SetLightMap(render::ITexture *texture, const LightMapRegion &region) override;
    bool SetSubmeshLightMap(render::ITexture *texture, const LightMapRegion &region, uint32_t submesh) override;
    bool SetRNMLightMap(const std::array<render::ITexture *, 3> &textures, const math3d::Rect &rect) override;
    bool SetLightMapFile(const char *path, const LightMapRegion &region) override;
    bool SetSubmeshLightMapFile(const char *path, const LightMapRegion &region, uint32_t submesh) override;
    bool SetRNMLightMapFiles(const std::array<const char *, 3> &paths, const math3d::Rect &rect) override;
    void ClearLightMap() override;
    BakedLightNeeds GetBakedLightNeeds() override;
    void SetAmbientCube(const render::AmbientCube &cube) override;
    void ClearAmbientCube() override;
    void SetSHLighting(const SHCoefficients &coefficients) override;
    bool IsSHLightingSet() const override { return isSHLightingSet_; }
    std::optional<SHMainLight> GetSHMainLight() const override;

    // --- IModelShadows

    void AddShadow(const math3d::Plane &plane, const ILight &light, uint32_t mode) override;
    void ClearShadows() override;
    void SetShadowVisible(bool visible) override;
    void SetShadowAlpha(int32_t light, uint8_t alpha) override;
    void SetShadowType(int32_t type) override;
    int32_t GetShadowType() const override;

    // --- IModelInstances

    void SetInstances(std::span<const render::InstanceRecord> records) override;
    void SetInstanceType(InstanceType type) override;
    InstanceType GetInstanceType() const override { return instanceType_; }
    bool SetCloneNode(uint32_t instance, ISpaceNode *node) override;
    ISpaceNode *GetCloneNode(uint32_t instance) const override;
    void SetInstancingEnable(bool allowed) override;
    void DisableInstancing() override;
    int GetInstanceCount() const override;
    const math3d::Matrix &GetInstanceMatrix(int instance) const override;
    void GetInstanceRecord(int instance, render::InstanceRecord &out) const override;
    bool IsInstanced() override;
    InstanceBatch GetInstanceBatch() override;

    // --- IModelPhysics

    const MeshGeometryPart *GetCollisionMesh() const override;
    void ActiveCollision(bool active) override;
    bool IsCollisionActive() const override;
    bool BindColObj(collision::IColObject &object, const char *boneName) override;
    bool UnbindColObj(collision::IColObject &object) override;
    bool HasPhysics() const override { return hasPhysics_; }
    void SetPhysicsEnable(bool enable) override;
    bool IsPhysicsEnable() const override;
    IPhysicsBones *GetPhysicsBones() override { return nullptr; }
    // Moves the bound collision objects along with the model.
    void UpdateColObjects();

    // --- IModelPicking

    void SetPickable(bool pickable) override { isPickable_ = pickable; }
    bool IsPickable() const override { return isPickable_; }
    void SetPickType(PickType type) override { pickType_ = type; }
    PickType GetPickType() const override { return pickType_; }
    bool HasPicker() const override;
    void SetSubmeshHitMask(uint32_t submesh, HitMask mask) override;
    bool HitByRay(const math3d::Line3 &ray, float &distance, bool precise, const math3d::Vector3 *scale) override;
    bool HitByRayDetail(const math3d::Line3 &ray, float &distance, uint32_t &submesh, uint32_t &triangle,
                        const math3d::Vector3 *scale) override;
    bool IsCulledByFrustum(const ViewFrustum *frustum) override;
    bool GetTriangleNormal(uint32_t submesh, uint32_t triangle, math3d::Vector3 &normal) override;
    uint32_t GetTriangleColor(uint32_t submesh, uint32_t triangle) const override;

    // --- IModelMarks

    void AddShadowRound(std::optional<math3d::Vector2> size) override;
    IDecalObject *GetShadowRound() const override;
    void EnableDebugDraw(bool on, uint32_t shapes) override;

    // --- IModelLod

    void SetLodConfig(std::optional<float> farAway, std::optional<float> maxVisible) override;
    LodDistances GetLodConfig() const override;
    void SetLodGroup(const char *name) override;
    const char *GetLodGroup() const override;
    void SetLodModel(const char *path) override;
    const char *GetLodModel() const override;
    void SetLodCallback(std::function<void(LodLevel)> callback) override;
    void UpdateLod(const math3d::Vector3 &camera) override;
    bool HasLodCallback() const;
    void OnCoarseModelDrawn();

    // For the sounds and effects that the triggers of this model start.
    float volume = 1;
    int soundPriority = -1;  // -1: each sound has its own
    bool asyncSocket = true; // only if the world's setting is on, too

protected:
    void OnShown(bool isVisible) override { SetShadowVisible(isVisible); }
    void OnLookChanged() override;

    // --- What ModelSkeletal does differently

    virtual std::unique_ptr<MeshSegment> CreateSegment(MeshData &data);
    virtual bool CanAddMesh(const MeshData &) { return true; }
    // Called after a mesh has been added or removed.
    virtual void OnMeshesChanged();
    // Called when a removed mesh had these sockets. The indices of all later sockets have decreased by `count`.
    virtual void OnSocketsRemoved(uint32_t first, uint32_t count);
    // In the model's local space. The socket must exist.
    virtual math3d::Matrix GetLocalSocketMatrix(uint32_t socket) const;

    ISpaceNode *Carry(ISpaceObject &object, const ModelBinding &binding, uint32_t inheritFlags);
    // Call when sockets or bones have moved.
    void PlaceAttachedObjects();
    // Passes the pose on to the coarse model, if that is visible.
    void SyncCoarsePose() const;
    // True if the pose matters, because the model, its coarse model, or an attached object is visible.
    bool TakePoseRequest();
    static void PropagateSpeed(ISpaceObject *object, float animRate, float timeScale);

    // The bounds of all meshes.
    AABB GetLocalBox() const;
    AABB ToSpace(AABB box, BoundsSpace space) const;

private:
    struct Extras;

    Extras &GetExtras();
    SpaceNode &EnsureNode();
    // Returns the mesh that has the socket, and changes `socket` to the index within that mesh. Null if there is none.
    MeshSegment *LocateSocket(uint32_t &socket) const;
    void UpdateHasMotion();
    // Creates the objects that are always visible. Needs a node.
    void CreateSocketObjects(uint32_t firstSocket);
    void CreateNaturalChild(uint32_t socket, uint16_t slot);
    BoundObjectKey GetKey(const SocketObjectData &bound);
    ISpaceObject *FindSocketObj(uint32_t socket, uint16_t slot) const;
    // Returns the object, or destroys it and returns null if it cannot be attached.
    ISpaceObject *AttachToSocketOrRelease(ISpaceObject *object, uint32_t socket, uint16_t slot);
    void SetNodeFlag(uint32_t flag, bool on);
    bool HasNodeFlag(uint32_t flag) const { return GetSpaceNode() && (GetSpaceNode()->GetFlag() & flag); }
    template <class Test>
    bool TestPlaces(const math3d::Line3 &ray, const math3d::Vector3 *scale, Test test) const;

    void RefreshTraits() {
        if (!renderer_.AreTraitsFresh()) UpdateTraits();
    }
    void UpdateTraits();
    void UpdateRenderer();
    void UpdateLevels();
    void UpdateMirroring();
    void ChooseLights(const render::ILightUsage &lights);
    void ApplySceneMacros();
    template <class Change>
    void ChangeMaterials(Change change);

    ModelCollision &GetCollision();
    void EnterColScene(IScene &scene);
    void LeaveColScene(IScene &scene);

    ModelLod &GetLod();

    uint32_t flags_ = 0;
    bool isBatched_ = false;     // updated by UpdateTraits
    bool choosesLights_ = false; // selects or sorts them, see ChooseLights
    bool hasAmbientCube_ = false;
    bool isMirrored_ = false;
    bool showsTechniques_ = false, hasXRay_ = false;
    MeshRenderer renderer_{*this};

    std::vector<std::unique_ptr<MeshSegment>> segments_;
    uint32_t currentMesh_ = 0; // the mesh that was added last
    int32_t lightChannel_ = kAllChannels;
    InstanceBatch batch_;
    std::unique_ptr<Extras> extras_;
    std::unique_ptr<ModelCollision> collision_;
    std::unique_ptr<ModelLod> lod_;

    ModelOptions options_;
    int32_t serial_ = 0;
    int32_t detourAttr_ = 0, detourFlag_ = 1;
    PickType pickType_ = PickType::Box;
    InstanceType instanceType_ = InstanceType::None;
    bool isPickable_ = false;
    bool hasFog_ = true;
    bool hasPostProcess_ = true, passesPostProcess_ = false;
    bool writesAlpha_ = false;
    bool usesNearestLight_ = false;
    bool isSHLightingSet_ = false;
    bool isBatchingAllowed_ = true, isBatchingDisabled_ = false;
    bool hasRendererColor_ = false;
    bool hasMotion_ = false; // a segment has a MeshMotion
    bool hasPhysics_ = false, hasBoundObjects_ = false;
    bool isReleased_ = false;
};

} // namespace kivo::world
