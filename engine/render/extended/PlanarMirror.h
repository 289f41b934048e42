#pragma once

#include "engine/render/extended/IPlanarMirror.h"
#include "engine/render/pipeline/CameraBase.h"
#include "engine/render/pipeline/SceneContext.h"
#include "engine/render/target/OwnedTarget.h"

namespace kivo::render {

// Returns the transform from world space to texture coordinates, for a texture that was drawn with these matrices. No
// other code here needs to know whether the texture's first row is at the top or at the bottom.
math3d::Matrix MakeTextureProjection(const math3d::Matrix &view, const math3d::Matrix &projection);

class PlanarMirror final : public IPlanarMirror {
public:
    PlanarMirror();
    ~PlanarMirror() override;

    void SetQuality(int32_t level) override;
    int32_t GetQuality() const override { return quality_; }
    bool EnableTarget(bool on) override;
    ITexture *GetReflectionTexture() const override { return target_ ? texture_.get() : nullptr; }

    SceneContext &GetSceneContext() override { return scene_; }
    void SetPlane(const math3d::Plane &plane, const math3d::Matrix &view, const math3d::Matrix &projection) override;
    const math3d::Matrix &GetReflectionMatrix() const override { return reflection_; }
    const math3d::Matrix &GetTextureMatrix() const override { return textureMatrix_; }
    void SetRegistered(bool on) override;
    void SetEnabled(bool on) override { enabled_ = on; }
    bool IsEnabled() const override { return enabled_; }

    void SetBackgroundTexture(const char *name) override;
    const char *GetBackgroundTextureName() const override { return background_ ? background_->GetName() : nullptr; }
    void SetBackgroundProp(const Four &values) override { backgroundProp_ = values; }
    const Four &GetBackgroundProp() const override { return backgroundProp_; }
    void SetBackgroundMovement(const Four &values) override { backgroundMovement_ = values; }
    const Four &GetBackgroundMovement() const override { return backgroundMovement_; }

    // Draws the scene context immediately, and leaves the target bound. Logs an error and returns false if there is no
    // target.
    bool RenderMirror();

private:
    void CreateTarget();
    void DropTarget();

    SceneContext scene_;
    CameraBase camera_;
    math3d::Plane plane_ = {{0, 1, 0}};
    math3d::Matrix reflection_ = math3d::kIdentity, textureMatrix_ = reflection_;
    OwnedTarget target_;
    TexturePtr texture_; // the reflection
    int32_t quality_ = 1;
    bool enabled_ = false;

    TexturePtr background_;
    Four backgroundProp_{1, 1, 0, 0}, backgroundMovement_{};
};

} // namespace kivo::render
