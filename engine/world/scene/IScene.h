#pragma once

#include "engine/common/memory/Held.h"
#include "engine/math3d/Color.h"
#include "engine/math3d/Vector.h"
#include "engine/script/ScriptLink.h"

#include <cstdint>
#include <span>
#include <string>
#include <variant>

namespace kivo {
class ViewFrustum;
}
namespace kivo::collision {
class ISceneCol;
}
namespace kivo::audio {
class IEventProject;
}
namespace kivo::foundation {
enum class Encoding : int32_t;
}
namespace kivo::detour {
class ISceneDetour;
}
namespace kivo::terrain {
class ITerrain;
}
namespace kivo::utils {
class XmlDoc;
}
namespace kivo::render {
class IFont;
class IMaterial;
class ITexture;
class ITextureGroup;
enum class PrimitiveKind : uint32_t;
enum class LightType : int32_t;
struct Viewport;
} // namespace kivo::render

namespace kivo::world {

class HandleBase;
class ICamera;
class IDecalObject;
class ILODGroup;
class ILight;
class IMirror;
class IModel;
class IObjectGroup;
class IObjectMgr;
class IObjectQuery;
class IPrimObject;
class ISceneFiles;
class ISceneTrigger;
class ISimUiObject;
class ISpaceLines;
class ISpaceNode;
class ISpaceObject;
class ITextObject;
class ITrack;
struct EnvBlendOptions;
struct FogDesc;
struct SceneEnvironment;
struct TrackParams;
enum class LineType : uint8_t;
enum class TrackType : uint16_t;

// Where a scene is drawn.
struct SceneTarget {
    uint8_t id = 0;                             // of a render target; 0: the renderer's current one
    const render::Viewport *viewport = nullptr; // null: the target's own
    bool clearDepth = false;                    // only with a viewport
    float depth = 1;
    bool hasBackground = false; // a part of a target shows the scene's own, as all of it does
};

struct FogParams {
    int32_t type = 1, mode = 1;
    math3d::Color32 color;
    float start = 0, end = 1, density = 1;
    float custom0 = 0, custom1 = 0; // the heights between which height fog lies
    float shaderDensity = 1;
};

struct SceneMacro {
    std::string name, value;
};

// What the editor has noted for the game, in the order of the numbers that files give the types.
using UserProperty = std::variant<std::string, math3d::Vector2, math3d::Vector3, float, int32_t>;

// Which models a ray is tested against, and how.
struct RayOptions {
    const char *group = nullptr; // null: all of the scene
    bool includeInvisible = false;
    const math3d::Vector3 *scale = nullptr; // grows each model in its own space
    // Picks take both as true.
    bool pickableOnly = true;
    bool precise = true; // by triangles, else by the model's coarse shape
};

struct RayHit {
    static constexpr uint32_t kNoIndex = ~0u; // of a coarse test

    IModel *model = nullptr; // null: nothing was hit
    float distance = 1;      // a fraction of the ray's vector
    uint32_t submesh = kNoIndex;
    uint32_t triangle = kNoIndex;
};

// How the models of the groups "autohide" (each alone) and "autohide_..." (all as one) make way for the view.
struct HideOptions {
    float fovFactor = 0.1f;      // the share of the camera's field of view that is kept free
    float distanceFactor = 0.7f; // and of the way to the target
    int minAlpha = 100;          // 0 hides them
    float speed = 1;             // half a step of alpha a millisecond
    bool restore = true;         // they come back
};

// One 3D world: a tree of nodes, the managers that index its objects by kind, and its environment. It owns all that
// hangs below its root. Main thread only.
class IScene {
public:
    // Nodes are those right below the root. Removed objects are only told of if their kind has no manager.
    class IListener {
    public:
        virtual void OnObjectAdded(ISpaceObject &) {}
        virtual void OnObjectRemoved(ISpaceObject &) {}
        virtual void OnNodeAdded(ISpaceNode &) {}
        virtual void OnNodeRemoved(ISpaceNode &) {}

    protected:
        ~IListener() = default;
    };

    // Something to draw before the scene: a shadow map, a reflection. Runs when the scene's objects have been queued.
    class IRenderDependency {
    public:
        virtual void Render() = 0;

    protected:
        ~IRenderDependency() = default;
    };

    class IRayQuery {
    public:
        virtual void OnHit(const RayHit &hit) = 0;

    protected:
        ~IRayQuery() = default;
    };

    // Its wrapper dies and the world forgets it at once. What is in it goes when no operation on the graph runs.
    virtual void Release() = 0;
    virtual int GetSerial() const = 0;
    virtual bool IsActive() const = 0;
    // The scene retains its wrapper exactly while it is active.
    virtual python::ScriptLink &GetScriptLink() = 0;
    _object *GetScriptObject() { return GetScriptLink().Get(); }
    // What it and all in it hold of scripts, for its wrapper.
    virtual void VisitScripts(python::Visitor &visit) const = 0;
    // Borrowed. A second one is refused; null forgets the old one.
    virtual void SetListener(IListener *listener) = 0;

    // --- A frame. Without an active camera neither does anything

    virtual void Update(float milliseconds) = 0;
    // Queues a render step with all that the active camera sees. It is drawn with the frame or, in a frame that renders
    // the scene again, before that.
    virtual void Render(const SceneTarget &target = {}) = 0;
    // Draws what Render has queued now, before its objects change for another picture.
    virtual void DrawView() = 0;
    virtual void EnableRender(bool enable) = 0;
    // They run in the order of their coming. The owner removes his before he destroys it.
    virtual bool AddRenderDependency(IRenderDependency *dependency) = 0;
    virtual bool RemoveRenderDependency(IRenderDependency *dependency) = 0;
    virtual bool HasRenderDependency(IRenderDependency *dependency) const = 0;

    // --- Content

    virtual ISpaceNode *GetRootNode() const = 0;
    virtual ISceneFiles &GetFiles() = 0;
    // Both add below the root's child "DefaultScene". The second gives the object's node; null when it is refused.
    virtual bool AddNode(ISpaceNode *node) = 0;
    virtual ISpaceNode *AddObject(ISpaceObject *object) = 0;
    // Takes the object's node from its parent; the caller owns it.
    virtual bool RemoveObject(ISpaceObject *object) = 0;
    // Moves every child of the root.
    virtual void TranslateAll(const math3d::Vector3 &offset) = 0;

    virtual ILight *CreateLight(render::LightType type) = 0;
    // As the factories of these kinds make them. Null when one is refused.
    virtual IPrimObject *CreatePrimObject(render::PrimitiveKind kind, uint32_t format, bool hasDefaultLook) = 0;
    virtual ISpaceLines *CreateSpaceLines(LineType type, bool hasVertexColors, math3d::Color32 color) = 0;
    virtual ITextObject *CreateTextObject(std::string text, std::shared_ptr<render::IFont> font,
                                          foundation::Encoding encoding) = 0;
    virtual ISimUiObject *CreateSimUiObject(render::ITexture *texture, int32_t depth) = 0;
    virtual ISimUiObject *CreateSimUiObjectEx(render::ITextureGroup &group, int32_t depth) = 0;
    virtual IDecalObject *CreateDecal(render::ITexture *texture) = 0;
    virtual void EnableDecal(bool enable) = 0;
    virtual bool IsDecalEnabled() const = 0;
    // After the renderer's switches for shadows have changed.
    virtual void RefreshLights() = 0;
    virtual ICamera *CreateCamera(bool makeActive) = 0;
    virtual bool SetActiveCamera(ICamera *camera) = 0;
    virtual ICamera *GetActiveCamera() const = 0;
    // What CreateCamera gives a camera.
    virtual void GetDefaultZRange(float &zNear, float &zFar) const = 0;

    // The scene releases the managers that are registered when it ends. One to a type name.
    virtual bool RegisterObjectMgr(IObjectMgr *manager) = 0;
    // Whichever is registered under this one's type name.
    virtual bool UnregisterObjectMgr(IObjectMgr *manager) = 0;
    virtual IObjectMgr *GetObjectMgr(uint32_t typeId) const = 0;
    virtual void PrintStatistics() const = 0;

    // Null when there is none of that name; with `create` only when all 128 places are taken, which is logged. A group
    // without members and without a visibility of its own gives its place to a new one when no other is left.
    virtual IObjectGroup *GetObjectGroup(const char *name, bool create) = 0;
    virtual IObjectGroup *GetObjectGroupAt(uint32_t index) const = 0;
    virtual ILODGroup &GetLODGroup() = 0;

    // --- The terrain, which is one of its object managers. Null when there is none

    virtual terrain::ITerrain *GetTerrain() const = 0;
    // A second one is refused; null forgets the old one.
    virtual void SetTerrain(terrain::ITerrain *terrain) = 0;
    virtual void SetTerrainVisible(bool visible) = 0;

    // --- Mirrors and plants, which come from its files. MirrorMgr tells of modes and culling

    // By "%08X-%08X-%08X-%08X", the identifier of its node. Null when there is none.
    virtual IMirror *FindMirror(const char *uuid) const = 0;
    virtual void EnableMirrorReflect(int mode) = 0;
    virtual int IsMirrorReflectEnabled() const = 0;
    virtual void SetMirrorCullCenter(const math3d::Vector3 &center) = 0;
    virtual const math3d::Vector3 &GetMirrorCullCenter() const = 0;
    virtual void SetMirrorCullRadius(float radius) = 0;
    virtual float GetMirrorCullRadius() const = 0;
    // Off in a new scene.
    virtual void EnableVegetation(bool enable) = 0;
    virtual bool IsVegetationEnabled() const = 0;

    // Its navigation, which it ends. Null when there is none yet, and without the navigation module.
    virtual detour::ISceneDetour *GetDetourScene(bool create) = 0;

    // --- Tracks, which the scene holds until its end. Null when there is none

    virtual ITrack *CreateTrack(TrackType type, const TrackParams *params) = 0;
    // The path becomes its name.
    virtual ITrack *LoadTrack(const char *path) = 0;
    // Hands over the scene's reference. Always warns.
    virtual common::Held<ITrack> RemoveTrack(ITrack *track) = 0;
    virtual int GetTrackCount() const = 0;
    virtual ITrack *GetTrack(uint32_t index) const = 0;
    virtual ITrack *FindTrack(const char *name) const = 0;

    // --- Triggers: its own, and those of its scene nodes

    virtual int GetTriggerCount() const = 0;
    virtual ISceneTrigger *GetTrigger(uint32_t index) const = 0; // null behind the last
    virtual ISceneTrigger *CreateTrigger() = 0;                  // its own until its end
    // It fires no more, and what it is doing is taken back.
    virtual void RemoveTrigger(ISceneTrigger *trigger) = 0;
    virtual void ResetTriggers() = 0;
    // Those that the position has left run first, then those that it has entered.
    virtual void UpdateTriggerPosition(const math3d::Vector3 &position) = 0;

    // --- Sound, which is heard while the scene is active. Slots are those of ISpeaker

    virtual void LoadSoundProject(const char *path) = 0;
    virtual int GetSoundProjectCount() const = 0;
    virtual audio::IEventProject *GetSoundProject(uint32_t index) const = 0;
    // What plays outside the areas of its speakers. The getter gives null for a file, and for nothing.
    virtual bool SetDefaultBgm(uint32_t slot, bool isCue, const char *name) = 0;
    virtual const char *GetDefaultBgm(uint32_t slot, bool &isCue) const = 0;
    // Forgets that, too. The silence lasts until the scene is given another, or becomes the active one anew.
    virtual void StopSounds() = 0;

    // --- Searches

    // The nearest hit.
    virtual RayHit PickModel(const math3d::Line3 &ray, const RayOptions &options) = 0;
    // Under a pixel of the window. `point` is written on a hit.
    virtual RayHit PickModelByCamera(const math3d::Vector2 &pixel, math3d::Vector3 &point,
                                     const RayOptions &options) = 0;
    // One hit for each model, in no order.
    virtual void HitModelsByRay(const math3d::Line3 &ray, IRayQuery &query, const RayOptions &options) = 0;
    // The shown objects whose spheres meet the box; with a group, its models whose boxes do, shown or not.
    virtual void AABBCast(const AABB &box, IObjectQuery &query, const char *group = nullptr) = 0;
    virtual void FrustumCast(const ViewFrustum &frustum, IObjectQuery &query) = 0;
    // As AABBCast, as many as there is room for. Answers how many it wrote.
    virtual int QueryBoxObjects(const math3d::Vector3 &min, const math3d::Vector3 &max,
                                std::span<ISpaceObject *> out) = 0;
    // Around the boxes that the root's children were given, but for "DefaultScene"; zeros when there are none.
    virtual bool GetBounding(math3d::Vector3 &max, math3d::Vector3 &min) const = 0;
    virtual void GetSize(math3d::Vector3 &max, math3d::Vector3 &min) const = 0;
    // From now on, fades what stands between the active camera, where it is now, and the target.
    virtual void HideModes(const math3d::Vector3 &target, const HideOptions &options) = 0;

    // --- Collisions and physics

    // The scene steps it, and ends it. Null when there is none yet, and without the collision module.
    virtual collision::ISceneCol *GetColScene(bool create) = 0;
    // Adds one mesh of all models whose nodes ask for collision.
    virtual bool BuildColScene() = 0;
    // Takes all objects out of it.
    virtual void ReleaseColScene() = 0;
    // Sets the models with IModel::kEnablePhysics loose whose boxes meet this one.
    virtual void TriggerOpenModels(const AABB &box) = 0;

    // --- Environment

    virtual SceneEnvironment &GetEnvironment() = 0;
    // From an environment element (docs/scene-files.md). The path is for messages. `withLights`: the lights that it
    // names are changed, too. Heights and boxes in it count from `place`.
    virtual void LoadEnv(const utils::XmlDoc &element, const char *path, bool withLights,
                         const math3d::Vector3 &place = {}) = 0;
    // Takes the place of a blend that runs.
    virtual void BlendEnv(const utils::XmlDoc &target, const EnvBlendOptions &options) = 0;
    // Switches the renderer's stages, and sets their parameters.
    virtual void LoadPostProcess(const char *path) = 0;
    // The renderer has made its stages anew, which then know nothing of what the scene's files ask for.
    virtual void RefreshPostProcess() = 0;
    virtual void SetAmbientColor(math3d::Color32 color) = 0;
    virtual math3d::Color32 GetAmbientColor() const = 0;
    virtual void SetFog(const FogDesc &fog) = 0;
    // All that these do not name becomes as in a new FogDesc.
    virtual void SetFogParams(const FogParams &params) = 0;
    virtual const FogDesc &GetFog() const = 0;
    virtual bool IsDefaultLightEnabled() const = 0;
    // Adds them to its own, or replaces their values. All its models get them, also those that come later.
    virtual void SetMacros(std::span<const SceneMacro> macros) = 0;
    virtual std::span<const SceneMacro> GetMacros() const = 0;
    // A model's file. The old sky goes even if the new one cannot be loaded; the empty path changes nothing.
    virtual bool SetSkyBox(const char *path) = 0;
    // Both are null without one.
    virtual const char *GetSkyBoxFile() const = 0;
    virtual render::IMaterial *GetSkyMaterial(uint32_t submesh) const = 0;
    // Two pictures behind all objects, and over the sky; `mix` goes from 0, the first, to 1.
    virtual bool SetBackground(const char *first, const char *second, float mix) = 0;
    virtual const char *GetBackgroundPath() const = 0;
    virtual void SetBackgroundVisible(bool visible) = 0;
    // Of all its scene nodes.
    virtual void ClearPointCloud() = 0;

    // --- Kept for scripts, and for whoever loads and builds the scene's content

    virtual void SetUserProperty(const char *key, const UserProperty &value) = 0;
    virtual const UserProperty *GetUserProperty(const char *key) const = 0; // null when there is none
    virtual void SetCustomFlag(uint8_t flag) = 0;
    virtual uint8_t GetCustomFlag() const = 0;
    virtual void SetSceneTime(float time) = 0;
    virtual float GetSceneTime() const = 0;
    virtual void SetRtScene(bool isForPhoto) = 0;
    virtual bool IsRtScene() const = 0;
    virtual void SetMinLodLevel(int level) = 0;
    virtual int GetMinLodLevel() const = 0;
    virtual void SetCollisionAutoBuild(bool build) = 0;
    virtual bool IsCollisionAutoBuild() const = 0;
    virtual void SetDetourAutoBuild(bool build) = 0;
    virtual bool GetDetourAutoBuild() const = 0;
    virtual void SetDetourColor(int32_t color) = 0;
    virtual int32_t GetDetourColor() const = 0;

    // Scripts may ask for these; plants have one density.
    void SetVegetationDensity(float) {}
    float GetVegetationDensity() const { return 0; }

    // 0 moves objects, 1 turns and 2 scales them. Null for any other.
    HandleBase *GetGizmo(int index);

protected:
    ~IScene() = default;
};

// The scene's manager of a kind. Null when another has taken its place.
template <class Manager>
Manager *FindManager(const IScene &scene) {
    return dynamic_cast<Manager *>(scene.GetObjectMgr(Manager::kTypeId));
}

} // namespace kivo::world
