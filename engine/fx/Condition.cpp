/*
 * Evaluates a list of preprocessor tokens by recursive descent, calculating while it reads,
 * without building a tree. Choice handles ?:, Binary climbs through the operator ranks, and Unary
 * reads operands, prefix operators and parentheses, which lead back to Choice. They share rest_,
 * the tokens not yet read, and consume it from the front. Operands that C would not evaluate are
 * still parsed, so their syntax is checked, but their values do not matter.
 */
#include "engine/fx/Condition.h"

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <cstdint>
#include <cstdlib>
#include <stdexcept>
#include <string>

namespace kivo::fx {
namespace {

struct Value {
    // Kept unsigned so that +, - and * wrap around; overflow of a signed number would be
    // undefined.
    uint64_t bits;
    bool isUnsigned = false;
    int64_t Signed() const { return int64_t(bits); }
};

// In ascending order of precedence.
struct Operator {
    std::string_view text;
    int rank;
};
constexpr Operator kOperators[] = {{"||", 1}, {"&&", 2}, {"|", 3}, {"^", 4},  {"&", 5},  {"==", 6},
                                   {"!=", 6}, {"<", 7},  {">", 7}, {"<=", 7}, {">=", 7}, {"<<", 8},
                                   {">>", 8}, {"+", 9},  {"-", 9}, {"*", 10}, {"/", 10}, {"%", 10}};

[[noreturn]] void Refuse(const char *reason) { throw std::invalid_argument(reason); }
[[noreturn]] void RefuseForm() { Refuse("ill formed preprocessor expression"); }

Value Truth(bool value) { return {value}; }

Value ReadInteger(const std::string &text) {
    char *end;
    // strtoull does not reset errno on success, so an old error would look like an overflow here.
    errno = 0;
    // Base 0 also accepts hexadecimal and octal numbers: "010" gives 8, while "08" stops at the 8,
    // which is then refused as a suffix.
    const uint64_t bits = std::strtoull(text.c_str(), &end, 0);
    const std::string_view suffix = end;
    if (errno || suffix.find_first_not_of("uUlL") != suffix.npos) RefuseForm();
    // A number too large for int64_t becomes unsigned even without a suffix.
    return {bits, suffix.find_first_of("uU") != suffix.npos || bits > INT64_MAX};
}

// 'a', '\n', '\101' or '\x41'.
Value ReadCharacter(std::string_view text) {
    const std::string inside(text.substr(1, text.size() - 2));
    if (inside.size() == 1) return {uint8_t(inside[0])};
    if (inside.size() < 2 || inside[0] != '\\') RefuseForm();
    // Drops the backslash and puts a 0 in front, so '\x41' is read as 0x41 and '\101' as octal
    // 0101, both 65.
    if (inside[1] == 'x') return ReadInteger('0' + inside.substr(1));
    if (std::isdigit(uint8_t(inside[1]))) return ReadInteger('0' + inside.substr(1));
    // 'n' is at position 3, which gives 7 + 3 = 10. Other characters, such as a quote or a
    // backslash, stand for themselves.
    const size_t named = std::string_view("abtnvfr").find(inside[1]); // codes 7 to 13
    return {named == std::string_view::npos ? uint8_t(inside[1]) : 7 + named};
}

Value Divide(Value a, Value b, bool wantsRest) {
    if (b.bits == 0) Refuse("division by zero in preprocessor expression");
    if (a.isUnsigned || b.isUnsigned) return {wantsRest ? a.bits % b.bits : a.bits / b.bits, true};
    // The quotient 2^63 does not fit into int64_t, and C++ leaves the remainder undefined as well.
    if (a.Signed() == INT64_MIN && b.Signed() == -1) Refuse("integer overflow in preprocessor expression");
    return {uint64_t(wantsRest ? a.Signed() % b.Signed() : a.Signed() / b.Signed())};
}

Value Apply(std::string_view op, Value a, Value b) {
    const bool isUnsigned = a.isUnsigned || b.isUnsigned;
    // One unsigned operand makes the comparison unsigned, so -1 < 0u is false.
    auto less = [=](Value x, Value y) { return isUnsigned ? x.bits < y.bits : x.Signed() < y.Signed(); };
    // Shifting 64 bits by 64 or more is undefined, so the count is limited. A negative count has
    // its high bit set and also ends up as 63.
    const int shift = int(std::min<uint64_t>(b.bits, 63));
    if (op == "||") return Truth(a.bits || b.bits);
    if (op == "&&") return Truth(a.bits && b.bits);
    if (op == "==") return Truth(a.bits == b.bits);
    if (op == "!=") return Truth(a.bits != b.bits);
    if (op == "<") return Truth(less(a, b));
    if (op == ">") return Truth(less(b, a));
    if (op == "<=") return Truth(!less(b, a));
    if (op == ">=") return Truth(!less(a, b));
    if (op == "<<") return {a.bits << shift, a.isUnsigned};
    if (op == ">>") return {a.isUnsigned ? a.bits >> shift : uint64_t(a.Signed() >> shift), a.isUnsigned};
    if (op == "|") return {a.bits | b.bits, isUnsigned};
    if (op == "^") return {a.bits ^ b.bits, isUnsigned};
    if (op == "&") return {a.bits & b.bits, isUnsigned};
    if (op == "+") return {a.bits + b.bits, isUnsigned};
    if (op == "-") return {a.bits - b.bits, isUnsigned};
    if (op == "*") return {a.bits * b.bits, isUnsigned};
    return Divide(a, b, op == "%");
}

// `counts` is false for operands that are not evaluated, for example after "0 &&". These may divide by zero.
class Parser {
public:
    explicit Parser(std::span<const std::string_view> tokens) : rest_(tokens) {}

    bool Evaluate() {
        const Value value = Choice(true, 0);
        // Tokens are left over if an operator is missing, as in "1 2", or if a ")" has no partner.
        if (!rest_.empty()) RefuseForm();
        return value.bits != 0;
    }

private:
    // Every nested call passes a larger depth, so this bounds the use of the stack.
    static constexpr int kMaxDepth = 1000;

    bool Take(std::string_view text) {
        if (rest_.empty() || rest_.front() != text) return false;
        rest_ = rest_.subspan(1);
        return true;
    }

    Value Choice(bool counts, int depth) {
        const Value condition = Binary(1, counts, depth);
        if (!Take("?")) return condition;
        const Value yes = Choice(counts && condition.bits, depth + 1);
        if (!Take(":")) RefuseForm();
        const Value no = Choice(counts && !condition.bits, depth + 1);
        // The type depends on both branches, even though only one supplies the bits.
        return {condition.bits ? yes.bits : no.bits, yes.isUnsigned || no.isUnsigned};
    }

    Value Binary(int loosest, bool counts, int depth) {
        Value left = Unary(counts, depth);
        while (!rest_.empty()) {
            const Operator *op = std::ranges::find(kOperators, rest_.front(), &Operator::text);
            if (op == std::end(kOperators) || op->rank < loosest) break;
            Take(op->text);
            // A nonzero left side decides "||", and a zero decides "&&".
            const bool isDecided = op->text == (left.bits ? "||" : "&&");
            // The right side takes only operators that bind tighter, which makes equal ranks group
            // from the left: in 8 - 3 - 2 it stops at the second "-", so 5 is calculated first,
            // then 3.
            const Value right = Binary(op->rank + 1, counts && !isDecided, depth + 1);
            // Skipping the calculation keeps "0 && 1 / 0" from throwing.
            if (counts) left = Apply(op->text, left, right);
        }
        return left;
    }

    Value Unary(bool counts, int depth) {
        if (depth > kMaxDepth) Refuse("condition nested too deep");
        if (rest_.empty()) RefuseForm();
        const std::string_view token = rest_.front();
        Take(token);
        if (token == "(") {
            const Value inside = Choice(counts, depth + 1);
            if (!Take(")")) RefuseForm();
            return inside;
        }
        if (token == "!") return Truth(!Unary(counts, depth + 1).bits);
        if (token == "+" || token == "-" || token == "~") {
            const Value operand = Unary(counts, depth + 1);
            return {token == "+" ? operand.bits : token == "-" ? 0 - operand.bits : ~operand.bits, operand.isUnsigned};
        }
        if (std::isdigit(uint8_t(token[0]))) return ReadInteger(std::string(token));
        if (token[0] == '\'') return ReadCharacter(token);
        if (!std::isalpha(uint8_t(token[0])) && token[0] != '_') RefuseForm();
        return Truth(token == "true"); // an identifier that is not a macro
    }

    std::span<const std::string_view> rest_;
};

} // namespace

bool EvaluateCondition(std::span<const std::string_view> tokens) { return Parser(tokens).Evaluate(); }

} // namespace kivo::fx
