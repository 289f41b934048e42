#pragma once

#include "engine/render/shadow/ShadowMap.h"

namespace kivo::render {

class PipelineStage;

// A directional light's depths, in the manager's mode: packed into colours, as the depth buffer has them, or as floats
// that are blurred.
class DirLightShadowMap final : public ShadowMap {
public:
    explicit DirLightShadowMap(const ILightBase &light);
    ~DirLightShadowMap() override;

    ITexture *GetShadowTexture() const override;

private:
    bool CreateTargets(int32_t side) override;
    void CreateBlur(TextureSize size);
    void DropTargets() override;
    void DrawCasters(const SceneContext &casters) override;
    void PostProcess();

    OwnedTarget target_, blurTarget_;
    std::unique_ptr<PipelineStage> blur_;
    bool needsClear_ = true;
};

} // namespace kivo::render
