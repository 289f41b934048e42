#pragma once

#include "engine/render/resource/ITexture.h"
#include "engine/world2d/draw/RenderQueue2D.h"
#include "engine/world2d/tree/SpaceObject2D.h"

namespace kivo::world2d {

// What images and sprites share: a rectangle of a texture, with its middle less the key point at the node. Whatever a
// draw needs is worked out when it changes. It holds nothing on the device.
class ImageQuad2D : public SpaceObject2D {
public:
    static constexpr uint32_t kCornerCount = 4; // top left, bottom left, bottom right, top right

    // In units of the plane. Of an odd size the right and the lower half are the larger ones.
    void SetSize(render::TextureSize size);
    render::TextureSize GetSize() const { return size_; }
    void SetKeyPoint(const math3d::Vector2 &point) final;
    // The part of the texture that fills it.
    void SetTexUV(const math3d::Rect &uv);
    // Is multiplied by the object's colour.
    void SetVertexColor(uint32_t corner, math3d::Color32 color);
    // May be null.
    void SetMaterial(render::IMaterial *material);
    void SetAlphaBlend(bool on) { look_.blending = on ? Blending::Alpha : Blending::None; }
    bool IsAlphaBlend() const final { return look_.blending == Blending::Alpha; }

    // Transparent texels are no hit once the texture has its alpha mask.
    bool HitTest(float x, float y) const final;
    uint32_t GetBatchKey() const override { return look_.texture ? look_.texture->GetSerial() : 0; }
    void Render(RenderQueue2D &queue) final;

protected:
    ImageQuad2D(const char *name, ObjectKind kind);
    ~ImageQuad2D() override;

    // The size stays. Null shows nothing.
    void ShowTexture(render::ITexture *texture);
    render::ITexture *GetShownTexture() const { return texture_.get(); }
    // Of the texture and the material.
    void ReleaseResources();

private:
    void OnFlush() final;
    void OnColorChanged() final;
    void RebuildCorners();
    void UpdateBounds();

    Quad quad_;
    Look look_; // borrows from the next two
    render::TexturePtr texture_;
    common::Held<render::IMaterial> material_;
    render::TextureSize size_;
    math3d::Rect uv_ = render::kWholeTexture;
    std::array<math3d::Color32, kCornerCount> cornerColors_;
};

} // namespace kivo::world2d
