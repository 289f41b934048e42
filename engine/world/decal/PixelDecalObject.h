#pragma once

#include "engine/render/material/IMaterial.h"
#include "engine/render/pipeline/IRenderContext.h"
#include "engine/world/decal/DecalObjectBase.h"

namespace kivo::world {

// A decal that covers all surfaces in its cube. Draws the cube with shader\decal.fx, which finds the surfaces by the
// scene's depth. Skips models that have marked themselves in the stencil buffer.
class PixelDecalObject final : public DecalObjectBase {
public:
    explicit PixelDecalObject(render::ITexture *texture);

    bool IsPixelDecal() const override { return true; }
    void SetEnabled(bool on) override { isEnabled_ = on; }
    void SetRenderLevel(int level) override { context_->SetSortLayer(uint8_t(render::layer::Transparent + level)); }
    void Render(render::ISceneContext &context, RenderPass pass) override;

    void SetTexture(render::ITexture *texture) override { material_->SetTexture(kTextureName, texture); }
    render::ITexture *GetTexture() const override { return material_->GetTexture(kTextureName); }
    void SetTechnique(render::ITechnique *) override {}
    render::IMaterial *GetDrawMaterial() const override { return material_.get(); }
    void SetUV(const math3d::Vector2 &uv1, const math3d::Vector2 &uv2) override;
    void GetUV(math3d::Vector2 &uv1, math3d::Vector2 &uv2) const override { uv1 = uv1_, uv2 = uv2_; }
    void SetBlendMode(uint32_t mode) override;
    render::ICameraBase *GetProjector() const override { return nullptr; }

private:
    void SetDrawnColor(math3d::Color32 color) override;

    static constexpr const char *kTextureName = "decal_map";

    const PrimitivesPtr cube_; // null if the device could not create it
    render::MaterialPtr material_;
    std::unique_ptr<render::IRenderContext> context_;
    math3d::Vector2 uv1_, uv2_;
    bool isEnabled_ = true;
};

} // namespace kivo::world
