#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

// Integers in kfx sources: literals, macro values, and constant expressions. They have 32 bits and wrap around on
// overflow.

namespace kivo::fx {

// Returns the value of a digit in any base up to 16, or 16 for other characters.
uint32_t DigitValue(char digit);

// Reads a decimal literal (even with a leading 0), or a hexadecimal one that starts with 0x. For anything else,
// including suffixes, logs a warning and returns false.
bool ParseInteger(std::string_view text, int32_t *value);

struct IntegerOperator {
    std::string_view text;
    int operands;   // 1 or 2; the operand of a unary operator is on the right
    int precedence; // smaller binds tighter
    int64_t (*apply)(int64_t left, int64_t right);
};
const IntegerOperator *FindOperator(std::string_view text, int operands);

// Returns nothing for a division by zero, or if the quotient does not fit.
std::optional<int32_t> Calculate(const IntegerOperator &operation, int32_t left, int32_t right);

} // namespace kivo::fx
