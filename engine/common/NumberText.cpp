#include "engine/common/NumberText.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <string>

namespace kivo::common {

namespace {

// The text from its first character that is no blank, without a plus sign.
std::string_view SkipToNumber(std::string_view text) {
    const size_t start = text.find_first_not_of(" \t\n\v\f\r");
    if (start == text.npos) return {};
    text.remove_prefix(start);
    if (text.size() > 1 && text[0] == '+' && text[1] != '-') text.remove_prefix(1);
    return text;
}

template <class T>
std::errc FromChars(std::string_view text, T &out) {
    return std::from_chars(text.data(), text.data() + text.size(), out).ec;
}

bool ReadDigits(std::string_view text, uint32_t &out) {
    text = SkipToNumber(text);
    const bool negative = text.starts_with('-');
    if (negative) text.remove_prefix(1);
    uint32_t value = 0;
    size_t count = 0;
    while (count < text.size() && text[count] >= '0' && text[count] <= '9') {
        value = value * 10 + uint32_t(text[count++] - '0');
    }
    if (count == 0) return false;
    out = negative ? 0 - value : value;
    return true;
}

} // namespace

bool ReadNumber(std::string_view text, float &out) {
    text = SkipToNumber(text);
    const std::errc error = FromChars(text, out);
    if (error != std::errc::result_out_of_range) return error == std::errc();
    // Too small or too large for a float becomes 0 or infinity.
    double wide;
    if (FromChars(text, wide) != std::errc()) return false;
    out = float(wide);
    return true;
}

bool ReadNumber(std::string_view text, double &out) { return FromChars(SkipToNumber(text), out) == std::errc(); }

bool ReadNumber(std::string_view text, uint32_t &out) { return ReadDigits(text, out); }

bool ReadNumber(std::string_view text, int32_t &out) {
    uint32_t bits;
    if (!ReadDigits(text, bits)) return false;
    out = int32_t(bits);
    return true;
}

int32_t ReadClamped(std::string_view text) {
    return int32_t(std::clamp<long long>(std::strtoll(std::string(text).c_str(), nullptr, 10), INT32_MIN, INT32_MAX));
}

size_t ReadIdentifier(std::string_view text, std::span<uint32_t, 4> words) {
    constexpr size_t kDigits = 8;
    for (size_t count = 0; count < words.size(); ++count) {
        const char *const end = text.data() + std::min(text.size(), kDigits);
        const auto [next, error] = std::from_chars(text.data(), end, words[count], 16);
        if (error != std::errc()) return count;
        text.remove_prefix(size_t(next - text.data()));
        if (!text.starts_with('-')) return count + 1;
        text.remove_prefix(1);
    }
    return words.size();
}

NumberText::NumberText(int32_t value)
    : length_(size_t(std::to_chars(std::begin(text_), std::end(text_), value).ptr - text_)) {}

NumberText::NumberText(uint32_t value)
    : length_(size_t(std::to_chars(std::begin(text_), std::end(text_), value).ptr - text_)) {}

NumberText::NumberText(double value, int decimals) {
    char *const end = std::end(text_) - 1;
    std::to_chars_result result = std::to_chars(text_, end, value, std::chars_format::fixed, decimals);
    if (result.ec != std::errc()) result = std::to_chars(text_, end, value);
    *result.ptr = 0;
    length_ = size_t(result.ptr - text_);
}

} // namespace kivo::common
