/*
 * Paints rectangles, lines and text labels into a 32-bit picture. Each of them is broken down into
 * single pixels for Blend, which drops those outside, creates the surface when the first one lands
 * inside and mixes the colour in. A canvas that nothing has reached therefore has no surface at
 * all. Text takes its glyphs from one font shared by all canvases, which draws each character once
 * and keeps the result.
 */
#include "engine/render/ChartCanvas.h"

#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Surface.h"
#include "engine/toolkit/font/Win32FontContext.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <utility>

namespace kivo::render {

using utils::ChartPoint;

void ChartCanvas::Blend(int x, int y, uint32_t colour, int coverage) {
    if (x < 0 || y < 0 || x >= width_ || y >= height_) return;
    // Comes after the bounds check, so only a pixel inside the picture creates the surface, though
    // even one with alpha 0 does.
    if (!surface_) {
        surface_ = std::make_shared<image::Surface>(uint32_t(width_), uint32_t(height_), image::PF_A8R8G8B8, 4u);
        image::SurfaceData &data = *surface_->GetData();
        // Blending reads the old pixel, so the picture must start as transparent black. The pitch
        // is used because rows may be longer than 4 * width_.
        std::memset(data.GetData(), 0, size_t(data.GetPitch()) * size_t(height_));
    }
    uint8_t *pixel = surface_->GetData()->GetData() + size_t(y) * surface_->GetData()->GetPitch() + 4 * size_t(x);
    // Alpha and coverage combine into one weight from 0 to 255: alpha 128 with coverage 127 gives
    // 128 * 127 / 255 = 63.
    const int weight = int(colour >> 24) * coverage / kFullCoverage;
    // With its alpha set to 255, the colour pulls the alpha channel towards opaque by the same
    // weight as the others. That yields premultiplied colours: red 255 at weight 128 on an empty
    // pixel gives red 128 and alpha 128; painted again, both become 191.
    colour |= 0xFF000000;
    for (int i = 0; i < 4; ++i) pixel[i] = uint8_t(pixel[i] + (int(colour >> 8 * i & 0xFF) - pixel[i]) * weight / 255);
}

void ChartCanvas::FillRect(ChartPoint corner, ChartPoint oppositeCorner, uint32_t colour) {
    // Right and bottom are exclusive, so rectangles that share an edge do not blend the same
    // pixels twice: x from 2.7 to 5.2 fills columns 2, 3 and 4. Corners in the wrong order paint
    // nothing.
    const int left = int(std::max(corner.x, 0.0f)), right = int(std::min(oppositeCorner.x, float(width_)));
    const int top = int(std::max(corner.y, 0.0f)), bottom = int(std::min(oppositeCorner.y, float(height_)));
    for (int y = top; y < bottom; ++y)
        for (int x = left; x < right; ++x) Blend(x, y, colour);
}

void ChartCanvas::DrawLine(std::span<const ChartPoint> points, uint32_t colour) {
    // Fewer than two points draw nothing.
    for (size_t i = 1; i < points.size(); ++i) DrawSegment(points[i - 1], points[i], colour);
}

// A pixel for each step along its longer side, without the last: the next segment begins there.
void ChartCanvas::DrawSegment(ChartPoint from, ChartPoint to, uint32_t colour) {
    // Scripts place charts anywhere; what lies far outside is drawn along the edge, where nobody sees it.
    auto limit = [this](ChartPoint point) {
        // Both limits, -1 and the width or height, are just outside the picture, so Blend drops
        // them. Without them the loop below would take a step for each pixel of a distance of any
        // length.
        return ChartPoint{std::clamp(point.x, -1.0f, float(width_)), std::clamp(point.y, -1.0f, float(height_))};
    };
    from = limit(from);
    to = limit(to);
    // At least one step, which avoids dividing by zero when both ends are equal and still paints
    // one pixel.
    const float steps = std::max({std::abs(to.x - from.x), std::abs(to.y - from.y), 1.0f});
    // From (2, 3) to (6, 5) there are 4 steps: x is 2, 3, 4, 5 and y is 3, 3, 4, 4 after rounding
    // down. Truncation instead of floor would move -0.5 to 0, and so into the picture.
    for (float step = 0; step < steps; ++step)
        Blend(int(std::floor(std::lerp(from.x, to.x, step / steps))),
              int(std::floor(std::lerp(from.y, to.y, step / steps))), colour);
}

namespace {

// The labels' font, with the characters that it has drawn: labels are ASCII and come again and again.
class LabelFont {
public:
    static LabelFont &Instance() {
        static LabelFont font;
        return font;
    }
    float GetAscent() const { return font_ ? font_->GetAscent() : 0; }
    float GetHeight() const { return font_ ? font_->GetHeight() : 0; }
    // Null when there is nothing to draw.
    const toolkit::FontGlyph *GetGlyph(char character) {
        Glyph &glyph = glyphs_[size_t(character) % glyphs_.size()];
        // The flag is set even if no picture results, so a character without one is not tried
        // again. A null picture alone could not tell "not drawn yet" from "nothing to draw".
        if (font_ && !std::exchange(glyph.isDrawn, true)) {
            constexpr int levels = 17; // of coverage
            toolkit::Win32FontContext &fonts = toolkit::Win32FontContext::Instance();
            // The font context is shared, so the font selected before is put back for its other
            // users.
            const auto previous = fonts.GetSelectedFont();
            fonts.SelectFont(font_);
            glyph.picture = fonts.GetGlyph(char16_t(character), levels);
            fonts.SelectFont(previous);
        }
        return glyph.picture.get();
    }

private:
    struct Glyph {
        std::shared_ptr<toolkit::FontGlyph> picture;
        bool isDrawn = false;
    };

    const std::shared_ptr<toolkit::Win32SystemFont> font_ =
        toolkit::Win32FontContext::Instance().CreateFont({.family = toolkit::GetDefaultFontName(), .size = 8});
    std::array<Glyph, 128> glyphs_;
};

} // namespace

float ChartCanvas::DrawText(ChartPoint upperCorner, bool endsThere, const char *text, uint32_t colour) {
    LabelFont &font = LabelFont::Instance();
    int pen = int(upperCorner.x);
    // For text that ends at the corner, the pen first moves left by the whole width: at x = 100,
    // three glyphs with an advance of 6 start at 82. Characters without a glyph count in neither
    // loop.
    for (const char *at = text; endsThere && *at; ++at)
        if (const toolkit::FontGlyph *glyph = font.GetGlyph(*at)) pen -= glyph->advanceX;
    // The corner is the top of the line, while glyphs are placed from the baseline: y = 20 with
    // ascent 9 gives baseline 29, and a glyph whose top is 7 begins in row 22.
    const int baseline = int(upperCorner.y + font.GetAscent());
    for (; *text; ++text) {
        const toolkit::FontGlyph *glyph = font.GetGlyph(*text);
        if (!glyph) continue;
        // Levels run from 0 to levels - 1 and are scaled to full coverage: with 17 levels, level 8
        // becomes 8 * 255 / 16 = 127. Level 0 is skipped.
        for (int row = 0; row < glyph->rows; ++row)
            for (int column = 0; column < glyph->width; ++column)
                if (const int level = glyph->pixels[size_t(row * glyph->pitch + column)])
                    Blend(pen + glyph->left + column, baseline - glyph->top + row, colour,
                          level * kFullCoverage / (glyph->levels - 1));
        pen += glyph->advanceX;
    }
    return font.GetHeight();
}

} // namespace kivo::render
