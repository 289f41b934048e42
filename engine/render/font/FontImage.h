#pragma once

#include "engine/render/font/IFont.h"

namespace kivo::render {

class FontImage final : public IFontImage {
public:
    // The texture is borrowed; without one nothing is drawn.
    FontImage(ITexture *texture, const math3d::IntRect &rect, TextPoint offset);

    void Draw(TextPoint position, TextPoint size, uint32_t color, float depth) const override;
    const math3d::IntRect &GetRect() const override { return rect_; }
    TextPoint GetOffset() const override { return offset_; }

    ITexture *GetTexture() const { return texture_; }
    const math3d::Rect &GetUV() const { return uv_; }
    TextPoint GetSize() const { return size_; }

private:
    ITexture *texture_;
    math3d::Rect uv_;
    TextPoint offset_;
    TextPoint size_;
    math3d::IntRect rect_;
};

} // namespace kivo::render
