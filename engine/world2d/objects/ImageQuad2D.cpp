#include "engine/world2d/objects/ImageQuad2D.h"

#include "engine/device/VertexColor.h"
#include "engine/math3d/Affine.h"
#include "engine/math3d/ColorChannels.h"
#include "engine/render/material/IMaterial.h"

#include <cmath>

namespace kivo::world2d {

using math3d::Color32;

ImageQuad2D::ImageQuad2D(const char *name, ObjectKind kind) : SpaceObject2D(name, kind) {
    cornerColors_.fill(0xffffffff);
    OnColorChanged();
}

ImageQuad2D::~ImageQuad2D() = default;

void ImageQuad2D::ReleaseResources() {
    ShowTexture(nullptr);
    SetMaterial(nullptr);
}

// --- Shape

void ImageQuad2D::SetSize(render::TextureSize size) {
    size_ = size;
    RebuildCorners();
}

void ImageQuad2D::SetKeyPoint(const math3d::Vector2 &point) {
    SpaceObject2D::SetKeyPoint(point);
    RebuildCorners();
}

void ImageQuad2D::RebuildCorners() {
    const auto width = float(size_.width), height = float(size_.height);
    const math3d::Vector2 origin = math3d::Vector2{std::floor(width / 2), std::floor(height / 2)} + GetKeyPoint();
    quad_.corners = {-origin.x, -origin.y, width - origin.x, height - origin.y};
    InvalidateBounds();
}

[[gnu::always_inline]] inline void ImageQuad2D::UpdateBounds() {
    quad_.world = &GetNode()->GetWorldMatrix();
    SetBounds(math3d::TransformBounds(quad_.corners, *quad_.world));
}

void ImageQuad2D::OnFlush() { UpdateBounds(); }

bool ImageQuad2D::HitTest(float x, float y) const {
    math3d::Matrix toLocal = GetNode()->GetWorldMatrix();
    if (!texture_ || !toLocal.Inverse()) return false;
    math3d::Vector3 point{x, y, 0};
    math3d::TransformPointAffine(point, toLocal);
    if (!Contains(quad_.corners, point.x, point.y)) return false;
    const float across = (point.x - quad_.corners.left) / float(size_.width);
    const float down = (point.y - quad_.corners.top) / float(size_.height);
    return texture_->HitTest(std::lerp(uv_.left, uv_.right, across), std::lerp(uv_.top, uv_.bottom, down));
}

// --- Appearance

// A texture in an atlas is drawn with the whole atlas, so that several can share a draw call.
void ImageQuad2D::ShowTexture(render::ITexture *texture) {
    if (texture == texture_.get()) return;
    texture_ = render::Hold(texture);
    drawState_.texture = texture ? &texture->GetAtlas() : nullptr;
    SetTexUV(uv_);
}

void ImageQuad2D::SetTexUV(const math3d::Rect &uv) {
    quad_.uv = uv_ = uv;
    if (!texture_) return;
    texture_->TransformUV(quad_.uv.left, quad_.uv.top);
    texture_->TransformUV(quad_.uv.right, quad_.uv.bottom);
    const auto leavesTexture = [](float from, float to) { return std::min(from, to) < 0 || std::max(from, to) > 1; };
    drawState_.repeats =
        uint8_t(leavesTexture(quad_.uv.left, quad_.uv.right) | leavesTexture(quad_.uv.top, quad_.uv.bottom) << 1);
}

void ImageQuad2D::SetMaterial(render::IMaterial *material) {
    material_ = common::Hold(material);
    drawState_.material = material;
}

void ImageQuad2D::SetVertexColor(uint32_t corner, Color32 color) {
    cornerColors_[corner] = color;
    OnColorChanged();
}

void ImageQuad2D::OnColorChanged() {
    for (uint32_t corner = 0; corner < kCornerCount; ++corner)
        quad_.colors[corner] = device::ToVertexColor(math3d::MultiplyColors(cornerColors_[corner], GetColor()));
}

void ImageQuad2D::Render(RenderQueue2D &queue) {
    if (GetNode()->TakeStaleBounds()) UpdateBounds(); // the same as Flush(), without a virtual call
    if (!queue.Sees(GetBounds())) return;
    if (drawState_.texture) queue.AddQuad(quad_, drawState_);
    if (DrawsBounds()) queue.DrawOutline(GetBounds());
}

} // namespace kivo::world2d
