#pragma once

#include "uikit/font/FontDefinition.h"

#include <optional>
#include <span>

// Breaks a plain text into lines and aligns them. It knows no font, only widths.

namespace cocos2d {

// Where a word may be parted. It shows only at the end of a line that it ends, and there as a hyphen.
constexpr char16_t kSoftHyphen = 0xAD;
constexpr char16_t getShownCode(char16_t code) { return code == kSoftHyphen ? u'-' : code; }

struct TextCell {
    char16_t code;
    float advance = 0; // of what it shows
    float kerning = 0; // between the cell before and this one, when they share a line
    // The result: the pen's x at this cell, and the top of its line; y counts down from the top of the box.
    Vec2 pen;
    bool isHidden = false; // a soft hyphen within a line
};

struct TextBox {
    float lineHeight = 0;
    Size dimensions;        // a side that is not above 0 follows the text
    float maxLineWidth = 0; // of a box without width
    TextHAlignment horizontal = TextHAlignment::LEFT;
    TextVAlignment vertical = TextVAlignment::TOP;
};

// Where one code unit of a finished text lies, with y up.
struct LetterPlace {
    Rect cell;                     // from the pen to the end of its advance, and as high as its line
    std::optional<float> inkRight; // none for a blank
};

// Those that a line may end at: not the no-break spaces U+00A0 and U+2007.
bool isBlank(char16_t code);

// Lines end at line feeds; when they are full, at blanks, soft hyphens and next to CJK characters, and elsewhere inside
// a word only when it alone is too wide, then behind a hyphen if it has one. The blanks at such an end take no room.
// Alignment never moves out at the left or the top. Answers the size of the box. Hot.
Size layOutText(std::span<TextCell> cells, const TextBox &box);

} // namespace cocos2d
