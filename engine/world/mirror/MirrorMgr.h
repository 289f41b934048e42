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

// The mirrors of one scene, in the order of their coming, and what they all reflect.
class MirrorMgr final : public IObjectMgr {
public:
    // Scripts know the numbers. Any other is as kSky.
    enum ReflectMode : int { kNone = 0, kSky = 1, kAll = 2 };

    explicit MirrorMgr(Scene &scene) : scene_(scene) {}

    void SetReflectMode(int mode);
    int GetReflectMode() const { return mode_; }
    // Offers the sky, and with kAll what has NodeFlag::kReflected in the scene's own view, but never a model. Hot.
    void RenderReflected(render::ISceneContext &context);

    void Release() override { delete this; }
    const char *GetObjType() const override { return "Mirror"; }
    // By its node's identifier, written as "%08X-%08X-%08X-%08X".
    ISpaceObject *FindObject(const char *uuid) const override;
    int GetObjectCount() const override { return mirrors_.GetCount(); }
    // All, whatever the name.
    void QueryObjects(IObjectQuery &query, const char *name = nullptr) override;
    bool AddObject(ISpaceObject *object) override;
    bool RemoveObject(ISpaceObject *object) override;
    // Warns if the last frame has drawn more than one.
    void Update() override;

    // With a radius above 0, just the mirrors that reach into this circle of the x-z plane are drawn; else those in
    // view.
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
