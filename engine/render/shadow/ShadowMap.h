#pragma once

#include "engine/render/pipeline/CameraBase.h"
#include "engine/render/pipeline/SceneContext.h"
#include "engine/render/shadow/IShadowMap.h"
#include "engine/render/target/OwnedTarget.h"

namespace kivo::render {

// Base class of both kinds of shadow maps. Collects the casters of a frame, and owns the camera and the depth buffer.
class ShadowMap : public IShadowMap {
public:
    TextureSize GetSize() const final;
    ISceneContext *GetSceneContext() final { return &casters_; }
    void OnQualityChanged() final { ReleaseTargets(); }
    void DetachLight(const ILightBase &light) final;

    // Null after DetachLight.
    const ILightBase *GetLight() const { return light_; }
    ITexture *GetDepthTexture() const { return depthTexture_.get(); }
    // Draws the frame's casters, then removes them.
    void Render();
    // The next Render with casters creates them again.
    void ReleaseTargets();

protected:
    explicit ShadowMap(const ILightBase &light);

    // Creates the targets and their depth buffer, each `side` pixels high. Logs the reason and returns false if the
    // device fails.
    virtual bool CreateTargets(int32_t side) = 0;
    virtual void DropTargets() = 0;
    virtual void DrawCasters(const SceneContext &casters) = 0;

    // Creates depthTexture_, or takes the manager's spare texture if that has the right size.
    bool CreateDepthTexture(TextureSize size);

    TexturePtr depthTexture_;

private:
    void Init();
    bool IsIdle() const;

    const ILightBase *light_;
    CameraBase camera_;
    SceneContext casters_;
    bool tried_ = false;                         // so that a failure is logged once per quality, not in every frame
    uint32_t drawnFrame_ = 0, castersFrame_ = 0; // the last frame, and the last one with casters
};

} // namespace kivo::render
