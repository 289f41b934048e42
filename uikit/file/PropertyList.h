#pragma once

#include "uikit/base/Value.h"

namespace cocos2d {

// Of lists and maps inside each other, the outermost counted.
inline constexpr int kMaxPropertyListDepth = 64;

// The one value in an XML property list: <dict> of <key>s and values, <array>, <string>, <integer>, <real>, <true/> or
// <false/>; <data> and <date> come as their text. Null, with a line in the log that names `name`, when the text is
// broken or too deeply nested. Any thread may call.
Value parsePropertyList(std::string_view text, const std::string &name);

} // namespace cocos2d
