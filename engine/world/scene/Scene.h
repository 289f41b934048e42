/*
 * Declares the scene behind the IScene interface, together with the extra calls that the world and
 * the scene's contents use. The tree below root_ holds the nodes, and the lists and managers
 * beside it refer to the same objects for updates, drawing and lookup. Most parts get a reference
 * to the scene when they are constructed, and reach each other through it. A scene starts
 * inactive, is switched by SetActive, and ends with Release, after which it takes no new nodes or
 * objects.
 */
#pragma once

#include "engine/world/objects/OrderedSet.h"
#include "engine/world/scene/BSHierarchy.h"
#include "engine/world/scene/DepthLists.h"
#include "engine/world/scene/IScene.h"
#include "engine/world/scene/LODGroup.h"
#include "engine/world/scene/ObjectGroups.h"
#include "engine/world/scene/ObjectMgrs.h"
#include "engine/world/scene/SceneGround.h"
#include "engine/world/scene/SceneLook.h"
#include "engine/world/scene/SceneTracks.h"
#include "engine/world/scene/SceneTriggers.h"

#include <map>

namespace kivo::render {
class ILightBase;
class ISceneContext;
} // namespace kivo::render

namespace kivo::world {

// These are only declared here. The unique_ptr members need the complete types where the scene is
// constructed and destroyed, so the constructor and destructor are defined in Scene.cpp, which
// includes their headers.
class DynamicGiMap;
class ModelFader;
class NodeMotion;
class NodeTracks;
class PointCloudMgr;
class SceneFiles;
class SceneRoot;
class SceneView;

// Passes most calls on to parts that have classes of their own. The life cycle and the update are in Scene.cpp,
// rendering is in SceneRender.cpp, and searches are in SceneQueries.cpp. Environments are read in EnvironmentXml.cpp.
class Scene final : public IScene {
public:
    // The cast is unchecked, so the pointer must really refer to a Scene. Null stays null.
    static Scene *Of(IScene *scene) { return static_cast<Scene *>(scene); }

    // --- For the world

    // halfSize is only stored, for GetHalfSize.
    explicit Scene(const math3d::Vector3 &halfSize);
    const math3d::Vector3 &GetHalfSize() const { return halfSize_; }
    void SetActive(bool active);
    // Update does not call this, so the world has to. It moves nodes even when the scene has no
    // active camera.
    void StepMovingNodes(float milliseconds);

    // --- For the scene's contents

    void OnObjectEnter(ISpaceObject &object);
    // Removes all references to the object that the scene has. Returns false if the object's manager did not contain
    // it.
    bool OnObjectLeave(ISpaceObject &object);
    // Call when an object needs updates from now on, although its NeedsUpdate has returned false before.
    void ListForUpdate(ISpaceObject &object);
    void ApplyMacros(IModel &model) const { look_.ApplyMacros(model); }
    // A node can be listed once. Adding it again, or removing one that is not listed, logs an
    // error and changes nothing else.
    void AddMovingNode(NodeMotion &motion);
    void RemoveMovingNode(NodeMotion &motion);
    // Creates the node if the root has no child of that name, so a call can change the tree.
    ISpaceNode &GetDefaultNode();
    // The trigger must exist until RemoveTrigger.
    void AddTrigger(SceneTrigger &trigger) { triggers_.Add(trigger); }
    // Takes over the ownership of the track. The returned pointer is only for access, and
    // TakeTrack gives the ownership back.
    ITrack *KeepTrack(TrackPtr track) { return tracks_.Keep(std::move(track)); }
    TrackPtr TakeTrack(ITrack *track) { return tracks_.Take(track); }
    // True if the scene is active, and its sounds have not been stopped.
    bool IsHeard() const;
    // The point clouds and the GI map are created by the constructor and live as long as the
    // scene, so no null check is needed.
    PointCloudMgr &GetPointClouds() { return *pointClouds_; }
    DynamicGiMap &GetDynamicGi() { return *dynamicGi_; }
    MirrorMgr &GetMirrors() { return *managers_.mirrors; }
    VegetationMgr &GetVegetation() { return *managers_.vegetation; }
    DepthLists<NodeTracks> &GetTrackedNodes() { return trackedNodes_; }
    BSHierarchy &GetHierarchy() { return hierarchy_; }
    OpenModels &GetOpenModels() { return ground_.openModels; }
    SkyBox *GetSkyBox() const { return look_.GetSkyBox(); }
    // Null if none is set, and again after Release. Check it before each use.
    IListener *GetListener() const { return listener_; }
    // The scene's own time in milliseconds. It advances with the speed of the game, and only while the scene is
    // updated. Fades, delays, and everything else that takes time in a scene use it.
    double GetClock() const { return clock_; }
    // The context that the scene is drawn into. Null until the first Render.
    render::ISceneContext *GetSceneContext() const;
    // For render dependencies: true if anything in view can show shadows of this light.
    bool ShowsShadowsOf(const render::ILightBase &light) const;

    // --- IScene

    void Release() override;
    int GetSerial() const override { return serial_; }
    bool IsActive() const override { return isActive_; }
    python::ScriptLink &GetScriptLink() override { return link_; }
    void VisitScripts(python::Visitor &visit) const override;
    void SetListener(IListener *listener) override;

    void Update(float milliseconds) override;
    uint32_t GetUpdateCount() const override { return updateCount_; }
    void Render(const SceneTarget &target = {}) override;
    void DrawView() override;
    void EnableRender(bool enable) override { isRenderEnabled_ = enable; }
    bool AddRenderDependency(IRenderDependency *dependency) override;
    bool RemoveRenderDependency(IRenderDependency *dependency) override;
    bool HasRenderDependency(IRenderDependency *dependency) const override { return dependencies_.Has(dependency); }

    ISpaceNode *GetRootNode() const override;
    ISceneFiles &GetFiles() override;
    bool AddNode(ISpaceNode *node) override;
    ISpaceNode *AddObject(ISpaceObject *object) override;
    bool RemoveObject(ISpaceObject *object) override;
    void TranslateAll(const math3d::Vector3 &offset) override;
    ILight *CreateLight(render::LightType type) override;
    void RefreshLights() override;
    IPrimObject *CreatePrimObject(render::PrimitiveKind kind, uint32_t format, bool hasDefaultLook) override;
    ISpaceLines *CreateSpaceLines(LineType type, bool hasVertexColors, math3d::Color32 color) override;
    ITextObject *CreateTextObject(std::string text, std::shared_ptr<render::IFont> font,
                                  foundation::Encoding encoding) override;
    ISimUiObject *CreateSimUiObject(render::ITexture *texture, int32_t depth) override;
    ISimUiObject *CreateSimUiObjectEx(render::ITextureGroup &group, int32_t depth) override;
    IDecalObject *CreateDecal(render::ITexture *texture) override;
    void EnableDecal(bool enable) override;
    bool IsDecalEnabled() const override;
    ICamera *CreateCamera(bool makeActive) override;
    bool SetActiveCamera(ICamera *camera) override;
    ICamera *GetActiveCamera() const override;
    // This is the range that CreateCamera gives to a new camera.
    void GetDefaultZRange(float &zNear, float &zFar) const override { zNear = defaultNear_, zFar = defaultFar_; }

    bool RegisterObjectMgr(IObjectMgr *manager) override { return managers_.Register(manager); }
    bool UnregisterObjectMgr(IObjectMgr *manager) override { return managers_.Unregister(manager); }
    // Can return null for a type without a manager. OnObjectEnter and OnObjectLeave then go on
    // without one.
    IObjectMgr *GetObjectMgr(uint32_t typeId) const override { return managers_.Get(typeId); }
    void PrintStatistics() const override { managers_.PrintStatistics(); }
    IObjectGroup *GetObjectGroup(const char *name, bool create) override { return groups_.Get(name, create); }
    IObjectGroup *GetObjectGroupAt(uint32_t index) const override { return groups_.GetAt(index); }
    LODGroup &GetLODGroup() override { return lodGroup_; }

    terrain::ITerrain *GetTerrain() const override { return ground_.GetTerrain(); }
    void SetTerrain(terrain::ITerrain *terrain) override { ground_.SetTerrain(terrain); }
    void SetTerrainVisible(bool visible) override { ground_.SetTerrainVisible(visible); }
    detour::ISceneDetour *GetDetourScene(bool create) override {
        // After Release, an existing detour scene can still be fetched, but no new one is created
        // while the scene waits for Destroy.
        return ground_.GetDetourScene(create && !isReleased_);
    }

    IMirror *FindMirror(const char *uuid) const override;
    void EnableMirrorReflect(int mode) override;
    int IsMirrorReflectEnabled() const override;
    void SetMirrorCullCenter(const math3d::Vector3 &center) override;
    const math3d::Vector3 &GetMirrorCullCenter() const override;
    void SetMirrorCullRadius(float radius) override;
    float GetMirrorCullRadius() const override;
    void EnableVegetation(bool enable) override;
    bool IsVegetationEnabled() const override;

    ITrack *CreateTrack(TrackType type, const TrackParams *params) override { return tracks_.Create(type, params); }
    ITrack *LoadTrack(const char *path) override { return tracks_.Load(path); }
    TrackPtr RemoveTrack(ITrack *track) override;
    int GetTrackCount() const override { return tracks_.GetCount(); }
    ITrack *GetTrack(uint32_t index) const override { return tracks_.Get(index); }
    ITrack *FindTrack(const char *name) const override { return tracks_.Find(name); }

    int GetTriggerCount() const override { return triggers_.GetCount(); }
    ISceneTrigger *GetTrigger(uint32_t index) const override { return triggers_.Get(index); }
    ISceneTrigger *CreateTrigger() override { return triggers_.Create(); }
    void RemoveTrigger(ISceneTrigger *trigger) override { triggers_.Remove(trigger); }
    void ResetTriggers() override { triggers_.Reset(); }
    void UpdateTriggerPosition(const math3d::Vector3 &position) override { triggers_.UpdatePosition(position); }

    void LoadSoundProject(const char *path) override;
    int GetSoundProjectCount() const override;
    audio::IEventProject *GetSoundProject(uint32_t index) const override;
    bool SetDefaultBgm(uint32_t slot, bool isCue, const char *name) override;
    const char *GetDefaultBgm(uint32_t slot, bool &isCue) const override;
    void StopSounds() override;

    RayHit PickModel(const math3d::Line3 &ray, const RayOptions &options) override;
    RayHit PickModelByCamera(const math3d::Vector2 &pixel, math3d::Vector3 &point, const RayOptions &options) override;
    void HitModelsByRay(const math3d::Line3 &ray, IRayQuery &query, const RayOptions &options) override;
    void AABBCast(const AABB &box, IObjectQuery &query, const char *group = nullptr) override;
    void FrustumCast(const ViewFrustum &frustum, IObjectQuery &query) override;
    int QueryBoxObjects(const math3d::Vector3 &min, const math3d::Vector3 &max, std::span<ISpaceObject *> out) override;
    bool GetBounding(math3d::Vector3 &max, math3d::Vector3 &min) const override;
    void GetSize(math3d::Vector3 &max, math3d::Vector3 &min) const override;
    void HideModes(const math3d::Vector3 &target, const HideOptions &options) override;

    collision::ISceneCol *GetColScene(bool create) override { return ground_.GetColScene(create); }
    bool BuildColScene() override { return ground_.BuildColScene(); }
    void ReleaseColScene() override { ground_.ReleaseColScene(); }
    void TriggerOpenModels(const AABB &box) override { ground_.TriggerOpenModels(box); }

    SceneEnvironment &GetEnvironment() override { return look_.environment; }
    void LoadEnv(const utils::XmlDoc &element, const char *path, bool withLights,
                 const math3d::Vector3 &position = {}) override;
    void BlendEnv(const utils::XmlDoc &target, const EnvBlendOptions &options) override {
        look_.Blend(target, options);
    }
    void LoadPostProcess(const char *path) override;
    void RefreshPostProcess() override;
    // Sets the target of a blend, while GetAmbientColor reads the current value. The getter
    // therefore need not return the color that was just set.
    void SetAmbientColor(math3d::Color32 color) override { look_.environment.ambientColor.SetTarget(color); }
    math3d::Color32 GetAmbientColor() const override { return TruncateColor(look_.environment.ambientColor.current); }
    void SetFog(const FogDesc &fog) override { look_.SetFog(fog); }
    void SetFogParams(const FogParams &params) override { look_.SetFogParams(params); }
    const FogDesc &GetFog() const override { return look_.environment.fog; }
    bool IsDefaultLightEnabled() const override { return look_.environment.defaultLightsEnabled; }
    void SetMacros(std::span<const SceneMacro> macros) override { look_.SetMacros(macros); }
    std::span<const SceneMacro> GetMacros() const override { return look_.GetMacros(); }
    bool SetSkyBox(const char *path) override { return look_.SetSkyBox(path); }
    const char *GetSkyBoxFile() const override { return look_.GetSkyBoxFile(); }
    render::IMaterial *GetSkyMaterial(uint32_t submesh) const override { return look_.GetSkyMaterial(submesh); }
    bool SetBackground(const char *first, const char *second, float mix) override;
    const char *GetBackgroundPath() const override;
    void SetBackgroundVisible(bool visible) override;
    void ClearPointCloud() override;

    void SetUserProperty(const char *key, const UserProperty &value) override;
    const UserProperty *GetUserProperty(const char *key) const override;
    void SetCustomFlag(uint8_t flag) override { customFlag_ = flag; }
    uint8_t GetCustomFlag() const override { return customFlag_; }
    // Independent of GetClock: Update adds its milliseconds to clock_, not to this value.
    void SetSceneTime(float time) override { sceneTime_ = time; }
    float GetSceneTime() const override { return sceneTime_; }
    void SetRtScene(bool isForPhoto) override { isRtScene_ = isForPhoto; }
    bool IsRtScene() const override { return isRtScene_; }
    void SetMinLodLevel(int level) override { minLodLevel_ = level; }
    int GetMinLodLevel() const override { return minLodLevel_; }
    void SetCollisionAutoBuild(bool build) override { ground_.collisionAutoBuild = build; }
    bool IsCollisionAutoBuild() const override { return ground_.collisionAutoBuild; }
    void SetDetourAutoBuild(bool build) override { ground_.detourAutoBuild = build; }
    bool GetDetourAutoBuild() const override { return ground_.detourAutoBuild; }
    void SetDetourColor(int32_t color) override { ground_.detourColor = color; }
    int32_t GetDetourColor() const override { return ground_.detourColor; }

private:
    // Private, so that a scene cannot be deleted from outside or created on the stack. Release is
    // the way to end it, and Destroy deletes it.
    ~Scene();
    // Meant to be called once, through the deferred call that Release makes. The scene does not
    // exist any more when it returns.
    void Destroy();

    // Adds an object that a factory has just created, or releases it if that fails. Null is allowed, and returns null.
    template <class Object>
    Object *AddNewObject(Object *object);
    void VisitRayCandidates(const RayOptions &options, IObjectQuery &query);
    void RenderView(const SceneTarget &target);
    void RenderOverlays(const SceneTarget &target);
    void RunRenderDependencies();
    void EnableSound(bool enable);

    // A raw pointer that the constructor fills and Destroy ends with a call to the root's own
    // Destroy. The destructor of the scene does not touch it. As the first member it is also
    // initialized first, so the constructor of SceneRoot gets a scene whose other members do not
    // exist yet.
    SceneRoot *root_;
    BSHierarchy hierarchy_;
    // Members are constructed in the order of declaration. A part that gets the scene here may
    // keep the reference, but its constructor must not use members that are declared further down.
    ObjectMgrs managers_{*this};
    // Ordered by node depth. Each node stores the position of its object's entry in
    // sceneListIndex, so an object can be removed without a search for it.
    DepthLists<ISpaceObject> updatedObjects_;
    // Update runs through these before updatedObjects_, so objects are updated after the tracks of
    // the nodes.
    DepthLists<NodeTracks> trackedNodes_;
    SceneTracks tracks_;
    // Holds plain pointers to motions that belong to others. Each one must be removed before it is
    // destroyed, or StepMovingNodes would call into freed memory.
    OrderedSet<NodeMotion> movingNodes_;
    OrderedSet<IRenderDependency> dependencies_;
    ObjectGroups groups_{*this};
    LODGroup lodGroup_{*this};
    SceneGround ground_{*this};
    SceneLook look_{*this};
    std::unique_ptr<SceneFiles> files_;
    std::unique_ptr<PointCloudMgr> pointClouds_;
    std::unique_ptr<DynamicGiMap> dynamicGi_;
    SceneTriggers triggers_{*this};
    // The transparent comparison lets GetUserProperty search with a const char pointer, without
    // building a string for each lookup.
    std::map<std::string, UserProperty, std::less<>> userProperties_;
    std::unique_ptr<SceneView> view_;   // created by the first Render
    std::unique_ptr<ModelFader> fader_; // created by the first HideModes

    python::ScriptLink link_;
    // Not owned. SetListener allows one at a time, and Release clears it before anything else is
    // shut down.
    IListener *listener_ = nullptr;
    uint16_t serial_;
    // Counts all calls of Update, including those that stop because no camera is active.
    uint32_t updateCount_ = 0;
    // The result of the last Update. It is kept so that the warning appears when the camera goes
    // missing, and not in every update after that.
    bool missesCamera_ = false;
    bool isActive_ = false;
    // Set by Release and not cleared again. Between Release and Destroy it makes AddNode and
    // AddObject fail, and keeps GetDetourScene from creating anything.
    bool isReleased_ = false;
    bool isRenderEnabled_ = true;
    bool isRendering_ = false;

    math3d::Vector3 halfSize_;
    // A camera gets these values before it is added, so it enters the scene with a usable range.
    float defaultNear_ = 1, defaultFar_ = 10000;
    // A float would lose steps in a long session: from 16777216 ms on, after about 4.7 hours,
    // adding 1 ms no longer changes it. A double stays precise far beyond that.
    double clock_ = 0;
    float sceneTime_ = 0;
    int minLodLevel_ = 0;
    uint8_t customFlag_ = 0;
    bool isRtScene_ = false;
};

} // namespace kivo::world
