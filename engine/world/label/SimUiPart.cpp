#include "engine/world/label/SimUiPart.h"

#include "engine/render/resource/ITexture.h"
#include "engine/world/label/SimUiBatch.h"

#include <cmath>

namespace kivo::world {

using math3d::Rect;
using math3d::Vector2;

namespace {

// Starts and ends at the centers of the first and last texel, so that filtering does not include neighboring texels.
// Then flips and crops.
Vector2 MapRange(float first, float end, int32_t textureSize, bool flips, const Vector2 &range) {
    float from = (first + 0.5f) / float(textureSize), to = (end - 0.5f) / float(textureSize);
    if (flips) std::swap(from, to);
    return {from + (to - from) * range.x, from + (to - from) * range.y};
}

} // namespace

bool SimUiPart::IsInView(const SimUiPlacement &placement) const {
    const float reach = (scale.x * size.x + scale.y * size.y) * std::max(placement.scale.x, placement.scale.y);
    return placement.anchor.x + reach >= placement.area.left && placement.anchor.x - reach <= placement.area.right &&
           placement.anchor.y + reach >= placement.area.top && placement.anchor.y - reach <= placement.area.bottom;
}

void SimUiPart::Draw(SimUiBatch &batch, const SimUiPlacement &placement) const {
    std::visit([&](const auto &what) { Draw(what, batch, placement); }, content);
}

void SimUiPart::Draw(const SimUiImage &image, SimUiBatch &batch, const SimUiPlacement &placement) const {
    const render::TextureSize texture = image.texture->GetSize();
    if (texture.width == 0 || texture.height == 0) return; // it is still being loaded
    const Vector2 u = MapRange(image.texels.left, image.texels.right, texture.width, image.flipsX, image.horizontal);
    const Vector2 v = MapRange(image.texels.top, image.texels.bottom, texture.height, image.flipsY, image.vertical);

    const bool isTurned = rotation != 0;
    const Vector2 across = isTurned ? Vector2{0, 1} : image.horizontal,
                  down = isTurned ? Vector2{0, 1} : image.vertical;
    const float width = size.x * scale.x * placement.scale.x, height = size.y * scale.y * placement.scale.y;
    Vector2 begin{-align.x * width, -align.y * height};
    // A centered part with an odd size would begin between two pixels and be blurred, and so would parts that begin at
    // its edge: move them by half a pixel. Scaled parts can begin anywhere. They are not moved, so that they keep their
    // distances.
    const auto findHalf = [isTurned](float corner, float length, float own) {
        const bool isWhole = !isTurned && length == own && own == std::floor(own);
        return isWhole && corner - std::floor(corner) == 0.5f ? 0.5f : 0.f;
    };
    begin.x -= findHalf(position.x + begin.x, width, size.x);
    begin.y -= findHalf(position.y + begin.y, height, size.y);
    const Rect box{begin.x + across.x * width, begin.y + down.x * height, begin.x + across.y * width,
                   begin.y + down.y * height};
    const Vector2 pivot{placement.anchor.x + placement.scale.x * position.x,
                        placement.anchor.y + placement.scale.y * position.y};
    const float cos = isTurned ? std::cos(rotation) : 1, sin = isTurned ? std::sin(rotation) : 0;
    const auto at = [&](float x, float y) { return pivot + Vector2{x * cos - y * sin, x * sin + y * cos}; };

    batch.AddQuad(*image.texture, isGrey,
                  {at(box.left, box.top),
                   at(box.right, box.top),
                   at(box.left, box.bottom),
                   at(box.right, box.bottom),
                   {u.x, v.x, u.y, v.y},
                   color,
                   placement.GetDepth(depthFactor)});
}

void SimUiPart::Draw(const SimUiText &text, SimUiBatch &, const SimUiPlacement &placement) const {
    if (rotation != 0) return;
    const float scaleX = scale.x * placement.scale.x, scaleY = scale.y * placement.scale.y;
    text.font->DrawText(text.text, {.x = placement.anchor.x + position.x - align.x * size.x * scaleX,
                                    .y = placement.anchor.y + position.y - align.y * size.y * scaleY,
                                    .color = color.value,
                                    .depth = placement.GetDepth(depthFactor),
                                    .scaleX = scaleX,
                                    .scaleY = scaleY,
                                    .encoding = text.encoding});
}

} // namespace kivo::world
