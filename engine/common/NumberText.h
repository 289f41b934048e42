#pragma once

#include <charconv>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

// Numbers as documents hold them, the same in every locale and without the heap.

namespace kivo::common {

// What a reader has made of a text, or of a stored value. By itself it answers whether there was one.
struct ValueRead {
    bool isRead = false;  // there was a value
    bool isWhole = false; // and it says all that the text does, but for blanks

    operator bool() const { return isRead; }
};

// Reads a number at the start of a text: blanks before it are skipped, what follows it is ignored. When there is none,
// `out` stays as it was.
ValueRead ReadNumber(std::string_view text, float &out);
ValueRead ReadNumber(std::string_view text, double &out);
// Decimal, or hexadecimal after "0x". Of a number too large, the low 32 bits count: 4294967295 reads as -1. A fraction
// is cut off.
ValueRead ReadNumber(std::string_view text, int32_t &out);
ValueRead ReadNumber(std::string_view text, uint32_t &out);

// A whole number as far as it goes, too. One too large becomes the nearest that there is, and what is none 0.
int32_t ReadClamped(std::string_view text);

// Of a text that is a number and nothing else, not even a blank.
template <class Number>
std::optional<Number> ParseNumber(std::string_view text) {
    if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
    Number number;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc() && end == text.data() + text.size() ? std::optional(number) : std::nullopt;
}

// An identifier of 128 bits, as "%08X-%08X-%08X-%08X" writes it. How many of its words could be read; the others stay.
size_t ReadIdentifier(std::string_view text, std::span<uint32_t, 4> words);

// The text of a number; floats have six decimals.
class NumberText {
public:
    explicit NumberText(int32_t value);
    explicit NumberText(uint32_t value);
    explicit NumberText(float value) : NumberText(value, 6) {}
    NumberText(double value, int decimals); // one of more than 40 digits as 1e+50

    std::string_view View() const { return {text_, length_}; }
    const char *CStr() const { return text_; }

private:
    char text_[48] = ""; // the largest float has 39 digits before the point
    size_t length_;
};

} // namespace kivo::common
