#pragma once

#include <string>
#include <string_view>

namespace cocos2d::StringUtils {

[[gnu::format(printf, 1, 2)]] std::string format(const char *pattern, ...);

// An invalid text converts to nothing: false, and `out` is empty. Characters above U+FFFF are surrogate pairs.
bool UTF8ToUTF16(std::string_view utf8, std::u16string &out);
bool UTF16ToUTF8(std::u16string_view utf16, std::string &out);

size_t getCharacterCountInUTF8String(std::string_view utf8);
// The first so many characters, or all.
std::string_view takeUTF8Characters(std::string_view utf8, size_t count);
// With all its bytes, as backspace does.
void eraseLastUTF8Character(std::string &utf8);

} // namespace cocos2d::StringUtils
