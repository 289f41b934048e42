#pragma once

#include "uikit/base/Value.h"

namespace cocos2d {

// Maximum nesting of lists and maps, including the outermost.
inline constexpr int kMaxPropertyListDepth = 64;

// Parses an XML property list and returns its value: <dict> of <key>s and values, <array>, <string>, <integer>, <real>,
// <true/> or <false/>; <data> and <date> give their text. If the text is broken or nested too deeply, logs an error
// with `name` and returns Null. Thread-safe.
Value parsePropertyList(std::string_view text, const std::string &name);

} // namespace cocos2d
