#pragma once

#include "uikit/font/TextLayout.h"
#include "uikit/font/TextPicture.h"

namespace cocos2d {

// Text in system fonts. Main thread only.
class Device {
public:
    // Draws a UTF-8 text in white. TextLayout.h describes the line breaks and the alignment. Lines are cut off at the
    // bottom of the box, but letters may reach above it, and letters of lines inside the box may reach below it. The
    // font is a family or a file. If it is missing, or lacks a character, other installed fonts are used. The result is
    // empty if the text is empty, invalid or too large for a texture.
    static TextPicture getTextureDataForText(std::string_view text, const FontDefinition &definition);
    // Positions of the text's code units in that picture, in pixels. Nothing is drawn, so the text may have any size.
    static std::vector<LetterPosition> measureText(std::string_view text, const FontDefinition &definition);
};

} // namespace cocos2d
