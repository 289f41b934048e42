#pragma once

#include "engine/render/effect/IShaderSemantics.h"
#include "engine/render/pipeline/IRenderContext.h"
#include "engine/render/pipeline/SmallVector.h"

namespace kivo::render {

// The world matrix and the camera of a draw.
struct DrawTransform {
    math3d::Matrix world = math3d::kIdentity;
    const ICameraBase *camera = nullptr; // null: the scene's
    bool affectedByCamera = true;        // by its shake and zoom
};

// The vertices of a draw, and what a pass with its own technique has to know about their material. Copyable. It does
// not own the objects that it points to.
class RenderGeometry final : public IRenderGeometry {
public:
    void SetSource(IVertexSource *source) override { source_ = source; }
    void SetRanges(std::span<const DrawRange> ranges) override { ranges_.Assign(ranges); }
    void SetIndices(std::span<const int32_t> indices) override { indices_.Assign(indices); }
    bool SetSkinConst(const float *rows, uint32_t count) override;
    void SetUserFlag(uint8_t value) override { userFlag_ = value; }
    uint8_t GetUserFlag() const override { return userFlag_; }
    // Removes source, ranges, indices, and bones.
    void Release();
    // Call if a scene context keeps a pointer to this geometry. The scene context is then notified when the render
    // context is destroyed.
    void MarkReferenced() const {
        if (!isReferenced_) isReferenced_ = true; // no needless writes to thousands of contexts
    }

    IVertexSource *GetSource() const { return source_; }
    DrawRequest MakeRequest() const { return {ranges_.View(), indices_.View()}; }
    const float *GetSkinRows() const { return skinRows_; }
    uint32_t GetSkinRowCount() const { return skinRowCount_; }

    // --- From its render context

    IMaterial *GetMaterial() const { return material_; }
    // Null: the preset.
    const fx::States *GetRasterizerStates() const { return rasterizer_; }
    // For a pass that culls other faces, on its own copy of the geometry.
    void SetRasterizerStates(const fx::States *states) { rasterizer_ = states; }
    // Pixels with less alpha than this are not part of the shape. The range is 0 to 255, and 0 includes all pixels.
    uint8_t GetAlphaTest() const;
    // The material's AlphaMtl, or 1 if it has none. -1 without a material.
    float GetAlphaReference() const;
    // The diffuse, specular, or transmission map. If the material has none of the last two, returns a black texture.
    ITexture *GetMaterialTexture(ShaderSemantic map) const;

private:
    friend class RenderContext;

    IMaterial *material_ = nullptr;
    mutable bool isReferenced_ = false;
    uint8_t userFlag_ = 0;
    uint16_t skinRowCount_ = 0;
    IVertexSource *source_ = nullptr;
    const fx::States *rasterizer_ = nullptr;
    SmallVector<DrawRange> ranges_;
    SmallVector<int32_t> indices_;
    const float *skinRows_ = nullptr;
};

} // namespace kivo::render
