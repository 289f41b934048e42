#pragma once

#include "uikit/font/FontDefinition.h"

#include <optional>
#include <span>

// Breaks plain text into lines and aligns them. Only needs widths, not a font.

namespace cocos2d {

// A soft hyphen marks where a word may be divided. It is only visible if a line ends there, and then looks like a
// hyphen.
constexpr char16_t kSoftHyphen = 0xAD;
constexpr char16_t getShownCode(char16_t code) { return code == kSoftHyphen ? u'-' : code; }

struct TextCell {
    char16_t code;
    float advance = 0; // of the character that is shown
    float kerning = 0; // added before this cell, unless it begins a line
    // Results: the pen's x at this cell, and the top of its line. y counts down from the top of the box.
    Vec2 pen;
    bool isHidden = false; // a soft hyphen within a line
};

struct TextBox {
    float lineHeight = 0;
    Size dimensions;        // a side that is not above 0 adapts to the text
    float maxLineWidth = 0; // used if the box has no width
    TextHAlignment horizontal = TextHAlignment::LEFT;
    TextVAlignment vertical = TextVAlignment::TOP;
};

// Position of one code unit in a finished text, with y up.
struct LetterPosition {
    Rect cell;                     // from the pen to the end of its advance, and as high as its line
    std::optional<float> inkRight; // right edge of the visible letter; empty for a blank
};

// True for blanks at which a line may end, so not for the no-break spaces U+00A0 and U+2007.
bool isBlank(char16_t code);
// True for Chinese, Japanese, and Korean characters, and for their punctuation.
bool isCjk(char16_t code);

// Lines end at line feeds. A line that is full ends at a blank or soft hyphen, or next to a CJK character. A word is
// divided elsewhere only if it is too wide for a whole line, if possible after a hyphen. Blanks at the end of a full
// line take no space. Alignment never moves text out of the box at the left or at the top. Returns the size of the box.
// Hot path.
Size layOutText(std::span<TextCell> cells, const TextBox &box);

} // namespace cocos2d
