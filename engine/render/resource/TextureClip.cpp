#include "engine/render/resource/TextureClip.h"

#include "engine/render/resource/ITextureGroup.h"
#include "engine/render/resource/TexturePart.h"

#include <algorithm>

namespace kivo::render {

TextureClip::TextureClip(ITextureGroup &group, ITexture &texture, const math3d::Rect &part, std::string name)
    : TextureView(texture), part_(part), group_(&group), name_(std::move(name)) {}

TexturePtr TextureClip::Create(TexturePtr texture, const math3d::Rect &part) {
    return texture ? Hold(new TextureClip(*texture.release(), part)) : nullptr;
}

void TextureClip::AddRef() {
    if (group_)
        group_->AddRef();
    else
        RefObject::AddRef();
}

void TextureClip::Release() {
    if (group_) return group_->Release();
    if (DecRef() != 0) return;
    texture_.Release();
    delete this;
}

TextureSize TextureClip::GetSize() const { return GetPartSize(part_, texture_.GetSize()); }

bool TextureClip::Lock(LockedPixels &out, bool read, int32_t level, int32_t face, const math3d::IntRect *rect) {
    if (level < 0 || level > 30) return false;
    // Uses the size of the device texture, and clamps: a clip from a file may extend beyond the texture's edge.
    const auto [fullWidth, fullHeight] = texture_.GetSurfaceSize();
    const int32_t width = std::max(fullWidth >> level, 1), height = std::max(fullHeight >> level, 1);
    auto toPixel = [](float part, int32_t size) { return std::clamp(ToPixels(part * float(size) + 0.5f), 0, size); };
    math3d::IntRect part{toPixel(part_.left, width), toPixel(part_.top, height), toPixel(part_.right, width),
                         toPixel(part_.bottom, height)};
    if (rect) {
        const math3d::IntRect whole = part;
        part = {whole.left + rect->left, whole.top + rect->top, whole.left + rect->right, whole.top + rect->bottom};
        if (rect->left < 0 || rect->top < 0 || part.right > whole.right || part.bottom > whole.bottom) return false;
    }
    return texture_.Lock(out, read, level, face, &part);
}

bool TextureClip::HitTest(float u, float v) const {
    if (!IsOnTexture(u, v)) return false;
    TransformUV(u, v);
    return texture_.HitTest(u, v);
}

void TextureClip::ApplyUVTransform(math3d::Matrix &transform) const { ApplyRect(part_, transform); }

void TextureClip::TransformUV(float &u, float &v) const {
    u = part_.left + (part_.right - part_.left) * u;
    v = part_.top + (part_.bottom - part_.top) * v;
}

} // namespace kivo::render
