#pragma once

#include "engine/math3d/Vector.h"
#include "engine/script/ScriptLink.h"
#include "engine/world/scene/ISceneGround.h"
#include "engine/world/scene/ISceneLook.h"
#include "engine/world/scene/ISceneObjects.h"
#include "engine/world/scene/ISceneQueries.h"
#include "engine/world/scene/ISceneSound.h"
#include "engine/world/scene/ISceneTracks.h"
#include "engine/world/scene/ISceneTriggers.h"

#include <string>
#include <variant>

namespace kivo::render {
struct Viewport;
}

namespace kivo::world {

class HandleBase;

// Where a scene is drawn.
struct SceneTarget {
    uint8_t id = 0;                             // of a render target; 0: the renderer's current one
    const render::Viewport *viewport = nullptr; // null: the target's own
    bool clearDepth = false;                    // only with a viewport
    float depth = 1;
    bool hasBackground = false; // in a part of a target: draw the scene's own background there, too
};

// A property that the editor stores for the game. Files use the indices of these types.
using UserProperty = std::variant<std::string, math3d::Vector2, math3d::Vector3, float, int32_t>;

// A 3D world: a tree of nodes, managers that index its objects by type, and an environment. It owns everything below
// its root node. Each group of functions has its own header. Main thread only.
class IScene : public ISceneObjects,
               public ISceneGround,
               public ISceneLook,
               public ISceneTracks,
               public ISceneTriggers,
               public ISceneSound,
               public ISceneQueries {
public:
    // The node functions only report direct children of the root. OnObjectRemoved is only called for objects whose type
    // has no manager.
    class IListener {
    public:
        virtual void OnObjectAdded(ISpaceObject &) {}
        virtual void OnObjectRemoved(ISpaceObject &) {}
        virtual void OnNodeAdded(ISpaceNode &) {}
        virtual void OnNodeRemoved(ISpaceNode &) {}

    protected:
        ~IListener() = default;
    };

    // Draws something that the scene needs first, such as a shadow map or a reflection. Called after the scene's
    // objects have been queued.
    class IRenderDependency {
    public:
        virtual void Render() = 0;

    protected:
        ~IRenderDependency() = default;
    };

    // Immediately destroys the script wrapper, and removes the scene from the world. The contents are deleted when no
    // GraphOperation is open any more.
    virtual void Release() = 0;
    virtual int GetSerial() const = 0;
    virtual bool IsActive() const = 0;
    // The scene keeps its script wrapper alive while it is active, and only then.
    virtual python::ScriptLink &GetScriptLink() = 0;
    _object *GetScriptObject() { return GetScriptLink().Get(); }
    // Visits all script objects that the scene and its contents refer to. Called by the wrapper.
    virtual void VisitScripts(python::Visitor &visit) const = 0;
    // Remove the listener before you delete it, by passing null. A second listener is refused.
    virtual void SetListener(IListener *listener) = 0;

    // --- Every frame. Without an active camera, Update and Render do nothing

    virtual void Update(float milliseconds) = 0;
    virtual uint32_t GetUpdateCount() const = 0; // counts all calls of Update
    // Queues a render step with everything that the active camera sees. It is drawn at the end of the frame, or earlier
    // if the scene is rendered again in the same frame.
    virtual void Render(const SceneTarget &target = {}) = 0;
    // Immediately draws what Render has queued, before objects change for another picture.
    virtual void DrawView() = 0;
    virtual void EnableRender(bool enable) = 0;
    // Dependencies run in the order in which they were added. Remove one before you delete it.
    virtual bool AddRenderDependency(IRenderDependency *dependency) = 0;
    virtual bool RemoveRenderDependency(IRenderDependency *dependency) = 0;
    virtual bool HasRenderDependency(IRenderDependency *dependency) const = 0;

    // --- Only stored, for scripts and for loading the scene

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

    // Returns the gizmo that moves (0), rotates (1), or scales (2) objects, or null for other values.
    HandleBase *GetGizmo(int index);

protected:
    ~IScene() = default;
};

// Returns the scene's manager for a type, or null if another one has replaced it.
template <class Manager>
Manager *FindManager(const IScene &scene) {
    return dynamic_cast<Manager *>(scene.GetObjectMgr(Manager::kTypeId));
}

} // namespace kivo::world
