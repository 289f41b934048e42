#pragma once

#include "engine/common/Truncate.h"
#include "uikit/base/Color.h"
#include "uikit/base/Geometry.h"

#include <string>

// The records that say how a text is to look.

namespace cocos2d {

// Scripts know the numbers of all three.
enum class TextHAlignment { LEFT, CENTER, RIGHT };
enum class TextVAlignment { TOP, CENTER, BOTTOM };
// The letters that a font renders in advance and keeps. NEHE is the printable ASCII, ASCII adds the rest of Latin-1.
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

// A text that is rendered into a picture of its own. Lengths are in pixels.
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
    Size dimensions;        // a side of 0 follows the text
    float maxLineWidth = 0; // of a text whose box has no width
    // The renderer draws in plain white whatever these say.
    Color3B fontFillColor = Color3B::WHITE;
    Shadow shadow;
    Stroke stroke;
};

// For lengths that a script has given: small enough to add.
inline int truncateLength(float length) {
    constexpr int kLimit = 1 << 29;
    return kivo::common::TruncateWithin(length, -kLimit, kLimit);
}

} // namespace cocos2d
