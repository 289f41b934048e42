#pragma once

#include "engine/render/font/Edges.h"
#include "engine/render/font/IFont.h"

namespace kivo::render {

class FontImage final : public IFontImage {
public:
    // The texture must outlive the image. If it is null, nothing is drawn.
    FontImage(ITexture *texture, const math3d::IntRect &rect, TextPoint offset);

    void Draw(TextPoint position, TextPoint size, uint32_t color, float depth) const override;
    const math3d::IntRect &GetRect() const override { return rect_; }
    TextPoint GetOffset() const override { return {offset_[0], offset_[1]}; }

    ITexture *GetTexture() const { return texture_; }
    Edges GetUV() const { return uv_; }
    // Returns the area on the screen. `pen` and `scale` contain x, y, x, y. The x of the offset is not scaled.
    Edges GetArea(Edges pen, Edges scale) const {
        return pen + offset_ * Edges{1, scale[1], 1, scale[1]} + size_ * scale;
    }
    // Distance from the pen to the right edge.
    float GetReach() const { return offset_[2] + size_[2]; }

private:
    ITexture *texture_;
    Edges uv_;
    Edges offset_; // x, y, x, y
    Edges size_;   // 0, 0, width, height
    math3d::IntRect rect_;
};

} // namespace kivo::render
