#pragma once

#include "uikit/richtext/RichElement.h"

namespace cocos2d::ui {

// The elements of a text with tags (docs/widgets.md), which begins in that font. Any text can be read, in a time
// that grows as its length does. `width` is that of the blank row which a line feed makes.
std::vector<RefPtr<RichElement>> parseRichTextMarkup(std::string_view markup, const std::string &fontFile,
                                                     float fontSize, float width);

} // namespace cocos2d::ui
