/*
 * Reads integer literals and evaluates operators for constant expressions. The operator table
 * holds spelling, operand count, precedence, and function together. FindOperator picks an entry
 * from it, and Calculate applies that entry to values that are already known. Literals are
 * accumulated in unsigned 32-bit numbers and operators work on signed 64-bit ones, so overflow
 * wraps around without undefined behavior.
 */
#include "engine/fx/IntegerRules.h"

#include "engine/fx/EffectLog.h"

#include <string>

namespace kivo::fx {
namespace {

// No result exceeds 64 bits. Calculate truncates it to 32.
constexpr IntegerOperator kOperators[] = {
    {"!", 1, 3, [](int64_t, int64_t right) { return int64_t(!right); }},
    {"~", 1, 3, [](int64_t, int64_t right) { return ~right; }},
    {"-", 1, 3, [](int64_t, int64_t right) { return -right; }},
    {"+", 1, 3, [](int64_t, int64_t right) { return right; }},
    {"*", 2, 5, [](int64_t left, int64_t right) { return left * right; }},
    {"/", 2, 5, [](int64_t left, int64_t right) { return left / right; }},
    {"%", 2, 5, [](int64_t left, int64_t right) { return left % right; }},
    {"+", 2, 6, [](int64_t left, int64_t right) { return left + right; }},
    {"-", 2, 6, [](int64_t left, int64_t right) { return left - right; }},
    {"<<", 2, 7, [](int64_t left, int64_t right) { return left << (right & 31); }},
    {">>", 2, 7, [](int64_t left, int64_t right) { return left >> (right & 31); }},
    {"<", 2, 8, [](int64_t left, int64_t right) { return int64_t(left < right); }},
    {"<=", 2, 8, [](int64_t left, int64_t right) { return int64_t(left <= right); }},
    {">", 2, 8, [](int64_t left, int64_t right) { return int64_t(left > right); }},
    {">=", 2, 8, [](int64_t left, int64_t right) { return int64_t(left >= right); }},
    {"==", 2, 9, [](int64_t left, int64_t right) { return int64_t(left == right); }},
    {"!=", 2, 9, [](int64_t left, int64_t right) { return int64_t(left != right); }},
    {"&", 2, 10, [](int64_t left, int64_t right) { return left & right; }},
    {"^", 2, 11, [](int64_t left, int64_t right) { return left ^ right; }},
    {"|", 2, 12, [](int64_t left, int64_t right) { return left | right; }},
    {"&&", 2, 13, [](int64_t left, int64_t right) { return int64_t(left && right); }},
    {"||", 2, 14, [](int64_t left, int64_t right) { return int64_t(left || right); }},
};

} // namespace

uint32_t DigitValue(char digit) {
    if (digit >= '0' && digit <= '9') return uint32_t(digit - '0');
    if (digit >= 'a' && digit <= 'f') return uint32_t(digit - 'a' + 10);
    if (digit >= 'A' && digit <= 'F') return uint32_t(digit - 'A' + 10);
    // Not below any supported base, so ParseInteger rejects such characters with the same
    // comparison that rejects an 8 bit too large for its base.
    return 16;
}

bool ParseInteger(std::string_view text, int32_t *value) {
    std::string_view digits = text;
    bool negative = digits.starts_with('-');
    // The sign goes before the prefix is checked, so "-0x10" is read as -16.
    if (negative || digits.starts_with('+')) digits.remove_prefix(1);
    // A bare "0x" stays decimal and then fails at the x. So does "0X1F", because only the
    // lowercase prefix counts.
    uint32_t base = digits.starts_with("0x") && digits.size() > 2 ? 16 : 10;
    if (base == 16) digits.remove_prefix(2);

    uint32_t bits = 0;
    for (char digit : digits) {
        if (DigitValue(digit) >= base) {
            LogWarning("%s is not a vaild integer number.", std::string(text).c_str());
            return false;
        }
        // Unsigned arithmetic wraps around: 4294967295 has all bits set and is stored as -1.
        bits = bits * base + DigitValue(digit);
    }
    *value = int32_t(negative ? 0 - bits : bits);
    return true;
}

const IntegerOperator *FindOperator(std::string_view text, int operands) {
    for (const IntegerOperator &operation : kOperators)
        if (operation.text == text && operation.operands == operands) return &operation;
    return nullptr;
}

std::optional<int32_t> Calculate(const IntegerOperator &operation, int32_t left, int32_t right) {
    bool divides = operation.text == "/" || operation.text == "%";
    // Both cases must be caught before the call. The first is undefined in C++; in the second, the
    // 64-bit quotient would be 2147483648, one more than an int32_t can hold. The remainder is
    // refused along with it.
    if (divides && (right == 0 || (left == INT32_MIN && right == -1))) return std::nullopt;
    // 2147483647 + 1 is exact in 64 bits and becomes -2147483648 here. Shifts use the low five
    // bits of the count, so 1 << 33 gives 2.
    return int32_t(operation.apply(left, right));
}

} // namespace kivo::fx
