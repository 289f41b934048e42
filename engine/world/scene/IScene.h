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
    bool hasBackground = false; // a part of a target shows the scene's own, as all of it does
};

// What the editor has noted for the game, in the order of the numbers that files give the types.
using UserProperty = std::variant<std::string, math3d::Vector2, math3d::Vector3, float, int32_t>;

// One 3D world: a tree of nodes, the managers that index its objects by kind, and its environment. It owns all that
// hangs below its root. Each group of its operations has a header. Main thread only.
class IScene : public ISceneObjects,
               public ISceneGround,
               public ISceneLook,
               public ISceneTracks,
               public ISceneTriggers,
               public ISceneSound,
               public ISceneQueries {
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
    virtual uint32_t GetUpdateCount() const = 0; // by whomever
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

    // --- Kept for scripts, and for whoever loads the scene's content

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
