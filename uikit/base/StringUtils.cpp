#include "uikit/base/StringUtils.h"

#include "engine/framework/Format.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <optional>

#include <clocale>
#include <cstdarg>
#include <cstdio>

namespace cocos2d::StringUtils {

namespace {

constexpr char32_t kHighSurrogate = 0xD800, kLowSurrogate = 0xDC00, kFirstPaired = 0x10000, kLastCharacter = 0x10FFFF;
// The first character that needs so many bytes after the leading one.
constexpr char32_t kFirstWithTrail[] = {0, 0x80, 0x800, kFirstPaired};

bool isTrail(char byte) { return (uint8_t(byte) & 0xC0) == 0x80; }
bool isSurrogate(char32_t code) { return (code & ~char32_t(0x7FF)) == kHighSurrogate; }

// Both take the first character off a text that is not empty.
std::optional<char32_t> takeCharacter(std::string_view &text) {
    const auto lead = uint8_t(text[0]);
    const auto ones = size_t(std::countl_one(lead));
    const size_t trail = ones ? ones - 1 : 0;
    if (ones == 1 || ones > 4 || trail >= text.size()) return {};
    char32_t code = lead & (0x7F >> ones);
    for (char byte : text.substr(1, trail)) {
        if (!isTrail(byte)) return {};
        code = code << 6 | (uint8_t(byte) & 0x3F);
    }
    if (code < kFirstWithTrail[trail] || code > kLastCharacter || isSurrogate(code)) return {};
    text.remove_prefix(1 + trail);
    return code;
}

std::optional<char32_t> takeCharacter(std::u16string_view &text) {
    const char32_t first = text[0];
    text.remove_prefix(1);
    if (!isSurrogate(first)) return first;
    if (first >= kLowSurrogate || text.empty() || !isSurrogate(text[0]) || text[0] < kLowSurrogate) return {};
    const char32_t second = text[0];
    text.remove_prefix(1);
    return kFirstPaired + ((first - kHighSurrogate) << 10) + (second - kLowSurrogate);
}

void append(std::u16string &text, char32_t code) {
    if (code < kFirstPaired) return text.push_back(char16_t(code));
    text.push_back(char16_t(kHighSurrogate + ((code - kFirstPaired) >> 10)));
    text.push_back(char16_t(kLowSurrogate + (code & 0x3FF)));
}

void append(std::string &text, char32_t code) {
    constexpr uint8_t kLeads[] = {0, 0xC0, 0xE0, 0xF0};
    int trail = 3;
    while (code < kFirstWithTrail[trail]) --trail;
    text.push_back(char(kLeads[trail] | code >> 6 * trail));
    while (trail--) text.push_back(char(0x80 | (code >> 6 * trail & 0x3F)));
}

bool convert(auto from, auto &to) {
    to.clear();
    while (!from.empty()) {
        const std::optional<char32_t> code = takeCharacter(from);
        if (!code) {
            to.clear();
            return false;
        }
        append(to, *code);
    }
    return true;
}

} // namespace

std::string format(const char *pattern, ...) {
    va_list arguments;
    va_start(arguments, pattern);
    std::string text = kivo::sys::FormatList(pattern, arguments);
    va_end(arguments);
    return text;
}

bool UTF8ToUTF16(std::string_view utf8, std::u16string &out) { return convert(utf8, out); }
bool UTF16ToUTF8(std::u16string_view utf16, std::string &out) { return convert(utf16, out); }

size_t getCharacterCountInUTF8String(std::string_view utf8) {
    return utf8.size() - size_t(std::ranges::count_if(utf8, isTrail));
}

std::string_view takeUTF8Characters(std::string_view utf8, size_t count) {
    size_t end = 0;
    while (end < utf8.size() && (isTrail(utf8[end]) || count-- > 0)) ++end;
    return utf8.substr(0, end);
}

void eraseLastUTF8Character(std::string &utf8) {
    while (!utf8.empty() && isTrail(utf8.back())) utf8.pop_back();
    if (!utf8.empty()) utf8.pop_back();
}

} // namespace cocos2d::StringUtils
