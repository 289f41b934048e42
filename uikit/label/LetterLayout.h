#pragma once

#include "uikit/font/TextLayout.h"
#include "uikit/label/RichLayout.h"

#include <string_view>

// From the letters of an atlas to their places in a label, for plain texts and for markup. All lengths are in the
// points of the atlas: a distance field has one size for all labels.

namespace cocos2d {

class FontAtlas;
class Texture2D;

// One for each code unit that is shown.
struct LabelLetter {
    Texture2D *texture = nullptr; // null: nothing to draw. It is borrowed
    Rect source;                  // in pixels
    Vec2 position;                // of its top left corner, y up from the bottom of the label
    Size size;
    Vec2 offset; // from the pen and the line's top, y down
    float advance = 0;
    bool valid = false;
    Color3B color = Color3B::WHITE; // of the markup
    Vec2 pen;                       // at the top of its line; not of markup
};

// Of a text whose letters the atlas has prepared, with all but their places. They take the room of those before.
void listLetters(const FontAtlas &atlas, std::u16string_view text, std::vector<LabelLetter> &letters);

// Both answer the size of the label. The letters of the plain text are those of its shown codes.
Size placeLetters(std::span<LabelLetter> letters, std::u16string_view text, const FontAtlas &atlas,
                  float additionalKerning, const TextBox &box);
// The letters are those of the markup's characters, and the atoms of pictures have their sizes.
Size placeLetters(std::span<LabelLetter> letters, std::span<RichDetail::Atom> atoms,
                  const RichDetail::AtlasLines &lines);
// So that they are sharp where a label is, whatever its box, its line height and its kerning. A point has so many.
// Answers how much higher the first line belongs: the text as a whole is rounded where it is drawn, and only there.
float putOnPixels(std::span<LabelLetter> letters, float pixels);

} // namespace cocos2d
