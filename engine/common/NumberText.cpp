/*
 * Turns text into numbers and numbers into text. The ReadNumber overloads drop leading blanks and
 * one plus sign through SkipToNumber, then use ReadFraction for floating point or ReadDigits for
 * integers; the signed overload wraps the unsigned one. Both helpers report separately whether a
 * number was found and whether only blanks follow it, so callers can choose to reject trailing
 * text. NumberText goes the other way and keeps its characters inside the object.
 */
#include "engine/common/NumberText.h"

#include "engine/common/ByteText.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <iterator>
#include <string>

namespace kivo::common {

namespace {

constexpr std::string_view kBlanks = " \t\n\v\f\r";

// Skips leading white space and a plus sign.
std::string_view SkipToNumber(std::string_view text) {
    const size_t start = text.find_first_not_of(kBlanks);
    if (start == text.npos) return {};
    text.remove_prefix(start);
    // std::from_chars does not accept a plus sign, so it goes here. In "+-5" it stays, so that the
    // text counts as no number instead of -5.
    if (text.size() > 1 && text[0] == '+' && text[1] != '-') text.remove_prefix(1);
    return text;
}

bool IsBlank(std::string_view text) { return text.find_first_not_of(kBlanks) == text.npos; }

// Reads the digits of an integer, without its sign.
ValueRead ReadDigits(std::string_view text, uint32_t &out) {
    // The prefix counts only with a hexadecimal digit behind it: "0x1F" gives 31, but "0xg" gives
    // 0 and leaves "xg" unread. The OR turns 'X' into 'x'.
    const bool isHex = text.size() > 2 && text[0] == '0' && (text[1] | ' ') == 'x' && HexDigitValue(text[2]) >= 0;
    if (isHex) text.remove_prefix(2);
    const uint32_t base = isHex ? 16 : 10;
    uint64_t value = 0;
    bool fits = true;
    size_t count = 0;
    for (; count < text.size(); ++count) {
        const int digit = HexDigitValue(text[count]);
        if (digit < 0 || uint32_t(digit) >= base) break;
        // Cutting to 32 bits before each step keeps the result below 2^36, so it cannot overflow.
        // 4294967296 ends as 0 with `fits` false.
        value = uint32_t(value) * uint64_t(base) + uint32_t(digit);
        fits &= value <= UINT32_MAX;
    }
    if (count == 0) return {};
    out = uint32_t(value);
    text.remove_prefix(count);
    // "2.000" is an integer, too.
    if (!isHex && text.starts_with('.')) text.remove_prefix(std::min(text.find_first_not_of('0', 1), text.size()));
    return {true, fits && IsBlank(text)};
}

template <class T>
ValueRead ReadFraction(std::string_view text, T &out) {
    text = SkipToNumber(text);
    const char *const last = text.data() + text.size();
    const auto [end, error] = std::from_chars(text.data(), last, out);
    return {error == std::errc(), error == std::errc() && IsBlank({end, last})};
}

} // namespace

ValueRead ReadNumber(std::string_view text, double &out) { return ReadFraction(text, out); }

ValueRead ReadNumber(std::string_view text, float &out) {
    if (const ValueRead read = ReadFraction(text, out)) return read;
    // Values outside the range of a float become 0 or infinity.
    double wide;
    // The wider range of a double tells too large from too small: 1e50 becomes infinity and is not
    // whole, while 1e-50 becomes 0 and can be.
    ValueRead read = ReadFraction(text, wide);
    if (!read) return {};
    out = float(wide);
    read.isWhole &= std::isfinite(out);
    return read;
}

ValueRead ReadNumber(std::string_view text, uint32_t &out) {
    text = SkipToNumber(text);
    const bool isNegative = text.starts_with('-');
    if (isNegative) text.remove_prefix(1);
    const ValueRead read = ReadDigits(text, out);
    // Negation wraps modulo 2^32: "-1" gives 4294967295, which the int32_t overload turns back
    // into -1.
    if (read && isNegative) out = 0 - out;
    return read;
}

ValueRead ReadNumber(std::string_view text, int32_t &out) {
    uint32_t bits;
    const ValueRead read = ReadNumber(text, bits);
    if (read) out = int32_t(bits);
    return read;
}

int32_t ReadClamped(std::string_view text) {
    return int32_t(std::clamp<long long>(std::strtoll(std::string(text).c_str(), nullptr, 10), INT32_MIN, INT32_MAX));
}

size_t ReadIdentifier(std::string_view text, std::span<uint32_t, 4> words) {
    constexpr size_t kDigits = 8;
    for (size_t count = 0; count < words.size(); ++count) {
        // At most eight digits go into a word, so it cannot overflow. "1A-2B" sets two words, and
        // the missing dash after 2B ends the reading.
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
    // Leaves room for the terminator. The longest float needs exactly the other 47 characters: a
    // minus sign, 39 digits, the point and six decimals.
    char *const end = std::end(text_) - 1;
    std::to_chars_result result = std::to_chars(text_, end, value, std::chars_format::fixed, decimals);
    if (result.ec != std::errc()) result = std::to_chars(text_, end, value);
    *result.ptr = 0;
    length_ = size_t(result.ptr - text_);
}

} // namespace kivo::common
