#pragma once

#include <string>
#include <string_view>

namespace cocos2d::StringUtils {

[[gnu::format(printf, 1, 2)]] std::string format(const char *pattern, ...);

// If the text is invalid, these return false and clear `out`. Characters above U+FFFF become surrogate pairs.
bool UTF8ToUTF16(std::string_view utf8, std::u16string &out);
bool UTF16ToUTF8(std::u16string_view utf16, std::string &out);

size_t getCharacterCountInUTF8String(std::string_view utf8);
// Returns the first `count` characters, or all if there are fewer.
std::string_view takeUTF8Characters(std::string_view utf8, size_t count);
// Removes a whole character, as backspace does.
void eraseLastUTF8Character(std::string &utf8);

} // namespace cocos2d::StringUtils
