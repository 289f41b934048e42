#pragma once

#include "engine/math3d/Color.h"
#include "engine/math3d/Rect.h"
#include "engine/math3d/Vector.h"
#include "engine/render/font/IFont.h"

#include <variant>

namespace kivo::world {

class SimUiBatch;

// Where a panel stands in one frame, in pixels.
struct SimUiPlace {
    math3d::Vector2 anchor, scale;
    float depth = 0;   // 0 to 1, from the nearest to the farthest
    math3d::Rect area; // that the scene is drawn into
    float nearest = 0, farthest = 1;

    // For a part that takes so much of the depth.
    float GetDepth(float factor) const { return nearest + factor * depth * (farthest - nearest); }
};

struct SimUiImage {
    render::ITexture *texture; // the panel holds it
    math3d::Rect texels;
    math3d::Vector2 horizontal{0, 1}, vertical{0, 1}; // from, to
    bool flipsX = false, flipsY = false;
};

struct SimUiText {
    std::string text;
    render::FontPtr font;
    foundation::Encoding encoding;

    math3d::Vector2 Measure() const { return font->GetTextSize(text, encoding); }
};

// One piece of a panel.
struct SimUiPart {
    // Whether any of it may show, going by the anchor and its size alone.
    bool IsInView(const SimUiPlace &place) const;
    // An image goes into the batch, a text to its font. Hot.
    void Draw(SimUiBatch &batch, const SimUiPlace &place) const;

    int32_t id;
    int32_t layer;
    math3d::Vector2 position, size;
    std::variant<SimUiImage, SimUiText> content;
    math3d::Vector2 scale{1, 1}, align;
    math3d::Color32 color = 0xFFFFFFFF;
    float rotation = 0;
    float depthFactor = 0; // of the anchor's depth
    bool isGrey = false;

private:
    void Draw(const SimUiImage &image, SimUiBatch &batch, const SimUiPlace &place) const;
    void Draw(const SimUiText &text, SimUiBatch &, const SimUiPlace &place) const;
};

} // namespace kivo::world
