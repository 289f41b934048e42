#pragma once

#include "engine/math3d/Color.h"
#include "engine/math3d/Rect.h"
#include "engine/math3d/Vector.h"
#include "engine/render/font/IFont.h"

#include <variant>

namespace kivo::world {

class SimUiBatch;

// Position of a panel in one frame, in pixels.
struct SimUiPlacement {
    math3d::Vector2 anchor, scale;
    float depth = 0;   // 0 to 1, from the nearest to the farthest
    math3d::Rect area; // where the scene is drawn
    float nearest = 0, farthest = 1;

    // Depth in the render target of a part with this depth factor.
    float GetDepth(float factor) const { return nearest + factor * depth * (farthest - nearest); }
};

struct SimUiImage {
    render::ITexture *texture; // the panel has a reference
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
    // False if the part cannot be visible. Only checks the anchor and the size.
    bool IsInView(const SimUiPlacement &placement) const;
    // Adds an image to the batch, or passes a text to its font. Hot path.
    void Draw(SimUiBatch &batch, const SimUiPlacement &placement) const;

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
    void Draw(const SimUiImage &image, SimUiBatch &batch, const SimUiPlacement &placement) const;
    void Draw(const SimUiText &text, SimUiBatch &, const SimUiPlacement &placement) const;
};

} // namespace kivo::world
