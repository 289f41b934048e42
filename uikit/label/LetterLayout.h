#pragma once

#include "uikit/font/TextLayout.h"
#include "uikit/label/RichLayout.h"

#include <string_view>

// Positions of an atlas's letters in a label, for plain text and for markup. All lengths are in the points of the
// atlas, because a distance field has the same size for all labels.

namespace cocos2d {

class FontAtlas;
class Texture2D;

// One for each code unit that is shown.
struct LabelLetter {
    Texture2D *texture = nullptr; // not owned; null if there is nothing to draw
    Rect source;                  // in pixels
    Vec2 position;                // top left corner, y up from the bottom of the label
    Size size;
    Vec2 offset; // from the pen and the line's top, y down
    float advance = 0;
    bool valid = false;
    Color3B color = Color3B::WHITE; // only used for markup
    Vec2 pen;                       // at the top of the letter's line; not set for markup
};

// Replaces `letters` with those of a text that the atlas has prepared. Sets everything except for their positions.
void listLetters(const FontAtlas &atlas, std::u16string_view text, std::vector<LabelLetter> &letters);

// Both return the size of the label. For plain text, `letters` are those of the shown codes, see getShownCode().
Size placeLetters(std::span<LabelLetter> letters, std::u16string_view text, const FontAtlas &atlas,
                  float additionalKerning, const TextBox &box);
// `letters` are those of the markup's characters. The atoms of pictures must have their sizes.
Size placeLetters(std::span<LabelLetter> letters, std::span<RichDetail::Atom> atoms,
                  const RichDetail::AtlasLines &lines);
// Moves the letters to whole pixels, with `pixels` per point. They are then sharp, whatever the label's box, line
// height and kerning. Returns how far the text must be moved up when it is drawn. It is rounded as a whole there, and
// only there.
float snapToPixels(std::span<LabelLetter> letters, float pixels);

} // namespace cocos2d
