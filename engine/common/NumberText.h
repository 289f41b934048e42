#pragma once

#include <charconv>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

// Converts between numbers and text. Does not depend on the locale, and does not allocate memory.

namespace kivo::common {

// The result of reading a value. Converts to true if there was a value.
struct ValueRead {
    bool isRead = false;  // a value was found
    bool isWhole = false; // the value covers the whole text, except for spaces

    operator bool() const { return isRead; }
};

// Read a number at the start of a text. White space before it is skipped, and text after it is ignored. If there is no
// number, `out` does not change.
ValueRead ReadNumber(std::string_view text, float &out);
ValueRead ReadNumber(std::string_view text, double &out);
// Read decimal numbers, or hexadecimal ones after "0x". If a number is too large, only its low 32 bits are used:
// 4294967295 becomes -1. Fractions are truncated.
ValueRead ReadNumber(std::string_view text, int32_t &out);
ValueRead ReadNumber(std::string_view text, uint32_t &out);

// Reads an integer, and clamps it to the range of int32_t. Returns 0 if there is no number.
int32_t ReadClamped(std::string_view text);

// Reads a number from a text that contains nothing else, not even spaces.
template <class Number>
std::optional<Number> ParseNumber(std::string_view text) {
    if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
    Number number;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc() && end == text.data() + text.size() ? std::optional(number) : std::nullopt;
}

// Reads a 128-bit identifier in the form "%08X-%08X-%08X-%08X". Returns the number of words that were read. The others
// do not change.
size_t ReadIdentifier(std::string_view text, std::span<uint32_t, 4> words);

// Converts a number to text. Floats get six decimals.
class NumberText {
public:
    explicit NumberText(int32_t value);
    explicit NumberText(uint32_t value);
    explicit NumberText(float value) : NumberText(value, 6) {}
    NumberText(double value, int decimals); // more than 40 digits give 1e+50

    std::string_view View() const { return {text_, length_}; }
    const char *CStr() const { return text_; }

private:
    char text_[48] = ""; // the largest float has 39 digits before the point
    size_t length_;
};

} // namespace kivo::common
