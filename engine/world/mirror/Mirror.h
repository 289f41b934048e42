#pragma once

#include "engine/render/material/IMaterialGroup.h"
#include "engine/render/resource/ITexture.h"
#include "engine/world/mirror/IMirror.h"
#include "engine/world/scene/IScene.h"
#include "engine/world/space/SpaceObject.h"

#include <memory>
#include <vector>

namespace kivo::render {
class IPlanarMirror;
}

namespace kivo::world {

class Scene;

class Mirror final : public SpaceObject<IMirror>, IScene::IRenderDependency {
public:
    // The default names are "mirror_0", "mirror_1", and so on. The mirror has no node, and the caller owns it.
    Mirror(const char *name, bool asReflection);

    // --- For its manager

    void OnReflectModeChanged();
    // Whether it has been drawn since the last call.
    bool TakeWasDrawn() { return std::exchange(wasDrawn_, false); }

    const char *GetTypeName() const override { return "Mirror"; }
    uint32_t GetTypeId() const override { return TypeId::kMirror; }
    void OnEnterScene(IScene &scene) override;
    void OnLeaveScene(IScene &scene) override;
    void OnMoved() override;

    bool AddMaterialGroup(render::IMaterialGroup *group) override;
    bool RemoveMaterialGroup(render::IMaterialGroup *group) override;
    void SetBackground(const char *path) override;
    void SetQuality(int quality) override;
    int GetQuality() const override;
    void SetBackgroundProp(const Four &values) override;
    Four GetBackgroundProp() const override;
    void SetBackgroundMove(const Four &values) override;
    Four GetBackgroundMove() const override;

private:
    ~Mirror() override;

    void Render() override;
    // Sets the plane of the planar mirror. False if the reflection would not be visible.
    bool PrepareReflection();
    bool IsReflecting() const;
    void ApplyTo(render::IMaterialGroup &group) const;
    void ShowInAll() const;

    std::unique_ptr<render::IPlanarMirror> planar_; // null if created with `asReflection`
    std::vector<render::MaterialGroupPtr> groups_;
    render::TexturePtr background_;
    Scene *scene_ = nullptr; // between OnEnterScene and OnLeaveScene
    bool wasDrawn_ = false;
};

} // namespace kivo::world
