#pragma once

#include "engine/render/decal/IDecal.h"
#include "engine/world/decal/DecalObjectBase.h"

#include <array>

namespace kivo::render {
class IVertexFormat;
class IVertexPoolDynamic;
} // namespace kivo::render

namespace kivo::world {

// A decal that is a quad in the center plane of its cube. The renderer's decal computes its texture coordinates and
// draws it.
class VertexDecalObject final : public DecalObjectBase {
public:
    static constexpr uint32_t kVertexCount = 6;

    explicit VertexDecalObject(std::unique_ptr<render::IDecal> decal) : decal_(std::move(decal)) {}

    // Called by the manager. AddBatch puts the quad into the pool for this frame. Render draws only between AddBatch
    // and ClearBatches.
    void AddBatch(render::IVertexPoolDynamic &pool, render::IVertexFormat &format);
    void ClearBatches() { decal_->ResetBatch(); }

    bool IsPixelDecal() const override { return false; }
    void SetEnabled(bool on) override;
    void OnMoved() override;
    void SetRenderLevel(int level) override { decal_->SetRenderLevel(int8_t(level)); }
    void Render(render::ISceneContext &context, RenderPass pass) override;

    void SetTexture(render::ITexture *texture) override { decal_->SetTexture(texture); }
    render::ITexture *GetTexture() const override { return decal_->GetTexture(); }
    void SetTechnique(render::ITechnique *technique) override;
    render::IMaterial *GetDrawMaterial() const override { return decal_->GetMaterial(); }
    void SetUV(const math3d::Vector2 &uv1, const math3d::Vector2 &uv2) override { decal_->SetUVRect(uv1, uv2); }
    void GetUV(math3d::Vector2 &uv1, math3d::Vector2 &uv2) const override { decal_->GetUVRect(uv1, uv2); }
    void SetBlendMode(uint32_t) override {}
    render::ICameraBase *GetProjector() const override { return &decal_->GetCamera(); }

private:
    void SetDrawnColor(math3d::Color32 color) override { decal_->SetDrawTag(int32_t(color.value)); }
    void BuildQuad();

    const std::unique_ptr<render::IDecal> decal_;
    std::array<render::DecalVertex, kVertexCount> quad_; // in world space
    bool hasMoved_ = true;                               // since quad_ was built
};

} // namespace kivo::world
