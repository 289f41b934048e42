#pragma once

#include "engine/render/decal/IDecal.h"
#include "engine/render/effect/IStatesCache.h"
#include "engine/render/effect/ITechnique.h"
#include "engine/render/material/IMaterial.h"
#include "engine/render/pipeline/CameraBase.h"
#include "engine/render/pipeline/IRenderContext.h"
#include "engine/render/resource/ITexture.h"

#include <vector>

namespace kivo::render {

class IRenderer;

// Draws each piece with its own render context. The pool of contexts only grows, so a steady frame allocates nothing.
class Decal final : public IDecal {
public:
    Decal(IRenderer &renderer, ITexture *texture);

    ICameraBase &GetCamera() override { return camera_; }
    void SetUVRect(const math3d::Vector2 &uvMin, const math3d::Vector2 &uvMax) override;
    void GetUVRect(math3d::Vector2 &uvMin, math3d::Vector2 &uvMax) const override { uvMin = uvMin_, uvMax = uvMax_; }
    void ComputeTexCoords(std::span<DecalVertex> vertices) const override;

    void ResetBatch() override { used_ = 0; }
    IRenderGeometry &AddGeometry(const math3d::Matrix &world, IVertexSource *source) override;
    void Draw(ISceneContext &scene) override;
    void SetVisible(bool visible) override { visible_ = visible; }
    bool IsVisible() const override { return visible_; }
    void SetDrawTag(int32_t tag) override { drawTag_ = tag; }
    int32_t GetDrawTag() const override { return drawTag_; }

    void SetTexture(ITexture *texture) override { texture_ = Hold(texture); }
    ITexture *GetTexture() const override { return texture_.get(); }
    void SetBlendPreset(BlendPreset preset) override { blendPreset_ = preset; }
    void SetRenderLevel(int8_t level) override { renderLevel_ = level; }
    int8_t GetRenderLevel() const override { return renderLevel_; }
    void SetTechnique(ITechnique *technique) override;
    ITechnique *GetTechnique() const override { return technique_.get(); }
    IMaterial *GetMaterial() const override { return material_.get(); }

private:
    std::span<const std::unique_ptr<IRenderContext>> GetBatch() const { return {contexts_.data(), used_}; }
    void SetDrawState(IRenderContext &context, BlendPreset blend) const;

    IRenderer &renderer_;
    std::vector<std::unique_ptr<IRenderContext>> contexts_;
    size_t used_ = 0;
    TexturePtr texture_;
    TechniquePtr technique_;
    MaterialPtr material_;
    CameraBase camera_;
    math3d::Vector2 uvMin_{0, 0}, uvMax_{1, 1};
    BlendPreset blendPreset_ = BlendPreset::Alpha;
    int32_t drawTag_ = -1;
    int8_t renderLevel_ = -3;
    bool visible_ = true;
};

} // namespace kivo::render
