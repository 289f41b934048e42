#pragma once

#include "uikit/font/TextLayout.h"
#include "uikit/font/TextPicture.h"

namespace cocos2d {

// Text as the system draws it. Main thread only.
class Device {
public:
    // A UTF-8 text in white, broken and aligned as TextLayout.h tells. Lines are cut at the bottom of its box, but
    // letters may reach higher than it, and those of lines that lie in it lower. The font is a family or a file; other
    // installed fonts stand in for it when it is missing, and for the characters that it lacks. Empty for a text that
    // is empty or invalid, or too large for a texture.
    static TextPicture getTextureDataForText(std::string_view text, const FontDefinition &definition);
    // The places of its code units in that picture, in pixels. Nothing is drawn, so the text may be of any size.
    static std::vector<LetterPlace> measureText(std::string_view text, const FontDefinition &definition);
};

} // namespace cocos2d
