#pragma once

#include "engine/render/pipeline/CameraBase.h"
#include "engine/render/pipeline/SceneContext.h"
#include "engine/render/shadow/IShadowMap.h"
#include "engine/render/target/OwnedTarget.h"

namespace kivo::render {

// What both kinds of shadow maps are: a frame's casters, a camera, and a depth buffer of the size that the light wants.
class ShadowMap : public IShadowMap {
public:
    TextureSize GetSize() const final;
    ISceneContext *GetSceneContext() final { return &casters_; }
    void Init() final;
    void ForgetLight(const ILightBase &light) final;

    // Null when it is gone.
    const ILightBase *GetLight() const { return light_; }
    // Draws the frame's casters and forgets them.
    void Render();
    // They are made again when there is something to draw.
    void ReleaseTargets();

protected:
    explicit ShadowMap(const ILightBase &light);

    // With a depth buffer, each `side` pixels high. False, with the reason in the log, when the device refuses.
    virtual bool CreateTargets(int32_t side) = 0;
    virtual void DropTargets() = 0;
    virtual void DrawCasters(const SceneContext &casters) = 0;

    // Into depthTexture_; the manager's spare one, if that fits.
    bool CreateDepthTexture(TextureSize size);

    TexturePtr depthTexture_;

private:
    const ILightBase *light_;
    CameraBase camera_;
    SceneContext casters_;
    bool tried_ = false; // a failure is logged once for each quality
    uint32_t drawnFrame_ = 0;
};

} // namespace kivo::render
