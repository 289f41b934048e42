#pragma once

#include "engine/render/effect/IShaderSemantics.h"
#include "engine/render/pipeline/IRenderContext.h"
#include "engine/render/pipeline/OneOrMany.h"

namespace kivo::render {

// Where a geometry is drawn, and who looks at it.
struct DrawTransform {
    math3d::Matrix world = math3d::kIdentity;
    const ICameraBase *camera = nullptr; // null: the scene's
    bool affectedByCamera = true;        // by its shaking and its zoom
};

// The vertices of a draw, with what a pass that brings its own technique has to know of their material. A copyable
// value that borrows all that it points to.
class RenderGeometry final : public IRenderGeometry {
public:
    void SetSource(IVertexSource *source) override { source_ = source; }
    void SetRanges(std::span<const DrawRange> ranges) override { ranges_.Assign(ranges); }
    void SetIndices(std::span<const int32_t> indices) override { indices_.Assign(indices); }
    bool SetSkinConst(const float *rows, uint32_t count) override;
    void SetUserFlag(uint8_t value) override { userFlag_ = value; }
    uint8_t GetUserFlag() const override { return userFlag_; }
    // Forgets source, ranges, indices and bones.
    void Release();
    // A scene context points to it, and has to hear of its render context's end.
    void MarkOffered() const {
        if (!offered_) offered_ = true; // a write would cost the memory of thousands
    }

    IVertexSource *GetSource() const { return source_; }
    DrawRequest MakeRequest() const { return {ranges_.View(), indices_.View()}; }
    const float *GetSkinRows() const { return skinRows_; }
    uint32_t GetSkinRowCount() const { return skinRowCount_; }

    // --- From its render context

    IMaterial *GetMaterial() const { return material_; }
    // Null: the preset.
    const fx::States *GetRasterizerStates() const { return rasterizer_; }
    // For a pass that wants other faces, on its own copy of the geometry.
    void SetRasterizerStates(const fx::States *states) { rasterizer_ = states; }
    // Pixels with less alpha, of 255, are no part of the shape; 0: all are.
    uint8_t GetAlphaTest() const;
    // The material's AlphaMtl, 1 when it has none; -1 without a material.
    float GetAlphaReference() const;
    // The diffuse, specular or transmission map. The last two are black when the material has none.
    ITexture *GetMaterialTexture(ShaderSemantic map) const;

private:
    friend class RenderContext;

    IMaterial *material_ = nullptr;
    mutable bool offered_ = false;
    uint8_t userFlag_ = 0;
    uint16_t skinRowCount_ = 0;
    IVertexSource *source_ = nullptr;
    const fx::States *rasterizer_ = nullptr;
    OneOrMany<DrawRange> ranges_;
    OneOrMany<int32_t> indices_;
    const float *skinRows_ = nullptr;
};

} // namespace kivo::render
