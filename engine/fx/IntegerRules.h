#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

// Integers of kfx sources, as literals, macro values and constant expressions have them: 32 bits, wrapping on overflow.

namespace kivo::fx {

// Of a digit in any base up to 16; 16 for another character.
uint32_t DigitValue(char digit);

// Reads a literal: decimal, also after a leading 0, or hexadecimal after 0x. False, with a warning, for anything else;
// a suffix is too much already.
bool ParseInteger(std::string_view text, int32_t *value);

struct IntegerOperator {
    std::string_view text;
    int operands;   // 1 or 2; an operator of one has it on the right
    int precedence; // smaller binds tighter
    int64_t (*apply)(int64_t left, int64_t right);
};
const IntegerOperator *FindOperator(std::string_view text, int operands);

// None for a division by zero, or one whose quotient does not fit.
std::optional<int32_t> Calculate(const IntegerOperator &operation, int32_t left, int32_t right);

} // namespace kivo::fx
