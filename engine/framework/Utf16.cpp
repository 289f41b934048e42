#include "engine/framework/Utf16.h"

#include <bit>
#include <optional>

namespace kivo::sys {

namespace {

constexpr char32_t kHighSurrogate = 0xD800, kLowSurrogate = 0xDC00, kFirstPaired = 0x10000, kLastCharacter = 0x10FFFF;
// The first character that needs this many bytes after the leading byte.
constexpr char32_t kFirstWithTrail[] = {0, 0x80, 0x800, kFirstPaired};

bool IsSurrogate(char32_t code) { return (code & ~char32_t(0x7FF)) == kHighSurrogate; }

// These remove and return the first character of a text. The text must not be empty.
std::optional<char32_t> TakeCharacter(std::string_view &text) {
    const auto lead = uint8_t(text[0]);
    const auto ones = size_t(std::countl_one(lead));
    const size_t trail = ones ? ones - 1 : 0;
    if (ones == 1 || ones > 4 || trail >= text.size()) return {};
    char32_t code = lead & (0x7F >> ones);
    for (char byte : text.substr(1, trail)) {
        if (!IsUtf8Trail(byte)) return {};
        code = code << 6 | (uint8_t(byte) & 0x3F);
    }
    if (code < kFirstWithTrail[trail] || code > kLastCharacter || IsSurrogate(code)) return {};
    text.remove_prefix(1 + trail);
    return code;
}

std::optional<char32_t> TakeCharacter(std::u16string_view &text) {
    const char32_t first = text[0];
    text.remove_prefix(1);
    if (!IsSurrogate(first)) return first;
    if (first >= kLowSurrogate || text.empty() || !IsSurrogate(text[0]) || text[0] < kLowSurrogate) return {};
    const char32_t second = text[0];
    text.remove_prefix(1);
    return kFirstPaired + ((first - kHighSurrogate) << 10) + (second - kLowSurrogate);
}

void Append(std::u16string &text, char32_t code) {
    if (code < kFirstPaired) return text.push_back(char16_t(code));
    text.push_back(char16_t(kHighSurrogate + ((code - kFirstPaired) >> 10)));
    text.push_back(char16_t(kLowSurrogate + (code & 0x3FF)));
}

void Append(std::string &text, char32_t code) {
    constexpr uint8_t kLeads[] = {0, 0xC0, 0xE0, 0xF0};
    int trail = 3;
    while (code < kFirstWithTrail[trail]) --trail;
    text.push_back(char(kLeads[trail] | code >> 6 * trail));
    while (trail--) text.push_back(char(0x80 | (code >> 6 * trail & 0x3F)));
}

bool Convert(auto from, auto &to) {
    to.clear();
    while (!from.empty()) {
        const std::optional<char32_t> code = TakeCharacter(from);
        if (!code) {
            to.clear();
            return false;
        }
        Append(to, *code);
    }
    return true;
}

} // namespace

bool Utf8ToUtf16(std::string_view utf8, std::u16string &out) { return Convert(utf8, out); }
bool Utf16ToUtf8(std::u16string_view utf16, std::string &out) { return Convert(utf16, out); }

} // namespace kivo::sys
