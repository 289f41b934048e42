#pragma once

#include "engine/common/Truncate.h"
#include "uikit/base/Color.h"
#include "uikit/base/Geometry.h"

#include <string>

// Settings for the appearance of texts.

namespace cocos2d {

// Scripts use the numbers of these three types.
enum class TextHAlignment { LEFT, CENTER, RIGHT };
enum class TextVAlignment { TOP, CENTER, BOTTOM };
// Letters that a font renders in advance and keeps. NEHE is printable ASCII; ASCII adds the rest of Latin-1.
enum class GlyphCollection { DYNAMIC, NEHE, ASCII, CUSTOM };

// A TrueType font whose letters go onto the glyph pages.
struct TTFConfig {
    std::string fontFilePath; // or an installed family; empty is the system's default
    float fontSize = 12;      // the em, in points
    GlyphCollection glyphs = GlyphCollection::DYNAMIC;
    std::string customGlyphs;
    bool distanceFieldEnabled = false; // one set of letters is scaled to all sizes; an outline switches this off
    int outlineSize = 0;

    bool operator==(const TTFConfig &) const = default;
};

// A text that is rendered into its own picture. Lengths are in pixels.
struct FontDefinition {
    struct Shadow {
        bool enabled = false;
        Size offset;
        float opacity = 0;
        float blur = 0;
    };
    struct Stroke {
        bool enabled = false;
        Color3B color;
        float size = 0;
    };

    std::string fontName;
    int fontSize = 0;
    TextHAlignment alignment = TextHAlignment::LEFT;
    TextVAlignment vertAlignment = TextVAlignment::TOP;
    Size dimensions;        // a side of 0 adapts to the text
    float maxLineWidth = 0; // used if `dimensions` has no width
    // These have no effect: the text is always drawn in plain white.
    Color3B fontFillColor = Color3B::WHITE;
    Shadow shadow;
    Stroke stroke;
};

// For lengths that come from scripts. Limits them, so that sums do not overflow.
inline int truncateLength(float length) {
    constexpr int kLimit = 1 << 29;
    return kivo::common::TruncateWithin(length, -kLimit, kLimit);
}

} // namespace cocos2d
