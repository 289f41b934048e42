#pragma once

#include "uikit/richtext/RichElement.h"

namespace cocos2d::ui {

// Reads text with tags (docs/widgets.md), which starts in the given font. Any text is accepted, and the time is
// proportional to its length. `width` is that of the blank row that a line feed creates.
std::vector<RefPtr<RichElement>> parseRichTextMarkup(std::string_view markup, const std::string &fontFile,
                                                     float fontSize, float width);

} // namespace cocos2d::ui
