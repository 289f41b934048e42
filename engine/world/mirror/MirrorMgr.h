#pragma once

#include "engine/world/objects/IObjectMgr.h"
#include "engine/world/objects/OrderedSet.h"
#include "engine/world/scene/BSHierarchy.h"

namespace kivo::render {
class ISceneContext;
}

namespace kivo::world {

class IVisibleObject;
class Mirror;
class Scene;

// The mirrors of a scene, in the order in which they were added, and what they reflect.
class MirrorMgr final : public IObjectMgr {
public:
    // Scripts use these values. Any other value counts as kSky.
    enum ReflectMode : int { kNone = 0, kSky = 1, kAll = 2 };

    explicit MirrorMgr(Scene &scene) : scene_(scene) {}

    void SetReflectMode(int mode);
    int GetReflectMode() const { return mode_; }
    // Draws the sky. With kAll, also draws the objects in the scene's view that have NodeFlag::kReflected, except
    // models. Hot path.
    void RenderReflected(render::ISceneContext &context);

    void Release() override { delete this; }
    const char *GetObjType() const override { return "Mirror"; }
    // Finds a mirror by its node's identifier, in the format "%08X-%08X-%08X-%08X".
    ISpaceObject *FindObject(const char *uuid) const override;
    int GetObjectCount() const override { return mirrors_.GetCount(); }
    // Visits all mirrors, and ignores `name`.
    void QueryObjects(IObjectQuery &query, const char *name = nullptr) override;
    bool AddObject(ISpaceObject *object) override;
    bool RemoveObject(ISpaceObject *object) override;
    // Warns if the last frame has drawn more than one.
    void Update() override;

    // If the radius is above 0, only mirrors that reach into this circle in the x-z plane are drawn. Otherwise, those
    // in view are drawn.
    math3d::Vector3 cullCenter;
    float cullRadius = 0;

private:
    void QueryReflectObj();

    Scene &scene_;
    mutable OrderedSet<Mirror> mirrors_;
    int mode_ = kAll;
    BSHierarchy::Hits hits_;
    std::vector<IVisibleObject *> reflected_;
    std::vector<const Mirror *> drawn_;
};

} // namespace kivo::world
