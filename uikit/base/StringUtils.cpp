#include "uikit/base/StringUtils.h"

#include "engine/framework/Format.h"
#include "engine/framework/Utf16.h"
#include "uikit/base/Log.h"

#include <algorithm>
#include <cstdarg>

namespace cocos2d::StringUtils {

using kivo::sys::IsUtf8Trail;

std::string format(const char *pattern, ...) {
    va_list arguments;
    va_start(arguments, pattern);
    std::string text = kivo::sys::FormatList(pattern, arguments);
    va_end(arguments);
    return text;
}

bool UTF8ToUTF16(std::string_view utf8, std::u16string &out) {
    if (kivo::sys::Utf8ToUtf16(utf8, out)) return true;
    logOnce(kLogError, "cocos2d: the string \"%s\" is not valid UTF-8, so it is not shown", std::string(utf8).c_str());
    return false;
}

bool UTF16ToUTF8(std::u16string_view utf16, std::string &out) { return kivo::sys::Utf16ToUtf8(utf16, out); }

size_t getCharacterCountInUTF8String(std::string_view utf8) {
    return utf8.size() - size_t(std::ranges::count_if(utf8, IsUtf8Trail));
}

std::string_view takeUTF8Characters(std::string_view utf8, size_t count) {
    size_t end = 0;
    while (end < utf8.size() && (IsUtf8Trail(utf8[end]) || count-- > 0)) ++end;
    return utf8.substr(0, end);
}

void eraseLastUTF8Character(std::string &utf8) {
    while (!utf8.empty() && IsUtf8Trail(utf8.back())) utf8.pop_back();
    if (!utf8.empty()) utf8.pop_back();
}

} // namespace cocos2d::StringUtils
