#pragma once

#include "engine/render/shadow/ShadowMap.h"

namespace kivo::render {

class PipelineStage;

// Shadow map of a directional light. Depending on the manager's mode, depths are packed into colors, read from the
// depth buffer, or stored as floats and blurred.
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
