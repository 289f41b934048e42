#pragma once

#include "engine/render/resource/ITexture.h"
#include "engine/world2d/draw/RenderQueue2D.h"
#include "engine/world2d/tree/SpaceObject2D.h"

namespace kivo::world2d {

// Base class of images and sprites: a rectangle with a texture. Its center plus the key point is at the node.
// Everything that drawing needs is calculated when it changes. It has no device resources of its own.
class ImageQuad2D : public SpaceObject2D {
public:
    static constexpr uint32_t kCornerCount = 4; // top left, bottom left, bottom right, top right

    // In units of the canvas. If a size is odd, the right or lower half is the larger one.
    void SetSize(render::TextureSize size);
    render::TextureSize GetSize() const { return size_; }
    void SetKeyPoint(const math3d::Vector2 &point) final;
    // Sets the part of the texture that fills the rectangle.
    void SetTexUV(const math3d::Rect &uv);
    // The color of a corner is multiplied by the object's color.
    void SetVertexColor(uint32_t corner, math3d::Color32 color);
    // May be null.
    void SetMaterial(render::IMaterial *material);
    void SetAlphaBlend(bool on) { drawState_.blending = on ? Blending::Alpha : Blending::None; }
    bool IsAlphaBlend() const final { return drawState_.blending == Blending::Alpha; }

    // If the texture has an alpha mask, transparent texels are not a hit.
    bool HitTest(float x, float y) const final;
    uint32_t GetBatchKey() const override { return drawState_.texture ? drawState_.texture->GetSerial() : 0; }
    void Render(RenderQueue2D &queue) final;

protected:
    ImageQuad2D(const char *name, ObjectKind kind);
    ~ImageQuad2D() override;

    // Does not change the size. If `texture` is null, nothing is shown.
    void ShowTexture(render::ITexture *texture);
    render::ITexture *GetShownTexture() const { return texture_.get(); }
    // Releases the texture and the material.
    void ReleaseResources();

private:
    void OnFlush() final;
    void OnColorChanged() final;
    void RebuildCorners();
    void UpdateBounds();

    Quad quad_;
    DrawState drawState_; // points to the next two
    render::TexturePtr texture_;
    common::Held<render::IMaterial> material_;
    render::TextureSize size_;
    math3d::Rect uv_ = render::kWholeTexture;
    std::array<math3d::Color32, kCornerCount> cornerColors_;
};

} // namespace kivo::world2d
