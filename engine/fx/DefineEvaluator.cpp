/*
 * Converts the tokens of a definition to postfix order with an operator stack, so that the
 * calculation needs neither precedence nor parentheses. PushToken appends operands to postfix_ at
 * once, while operators wait in operators_ until a later operator, a closing parenthesis or Finish
 * moves them. Evaluate then fills in the names that are still unknown and calculates the result.
 * It can be repeated with more defines as long as state_ is Pending.
 */
#include "engine/fx/DefineEvaluator.h"

#include "engine/fx/DefineMap.h"
#include "engine/fx/EffectLog.h"
#include "engine/fx/IntegerRules.h"

#include <boost/wave/token_ids.hpp>

namespace kivo::fx {

bool DefineEvaluator::PushToken(std::string_view text, uint32_t kind, const DefineMap *defines) {
    // Returns before signMayFollow_ is updated, so a sign is still recognized after "(" and a
    // space.
    if (IS_CATEGORY(kind, boost::wave::WhiteSpaceTokenType)) return true;
    bool understood = true;
    if (kind == boost::wave::T_INTLIT || kind == boost::wave::T_PP_NUMBER) {
        int32_t value = 0;
        understood = ParseInteger(text, &value);
        postfix_.push_back({nullptr, {}, value});
    } else if (kind == boost::wave::T_IDENTIFIER) {
        std::string name(text);
        int32_t value = 0;
        // An empty name marks an operand whose value is known, and ResolveNames skips it.
        if (defines && defines->Get(name, &value)) name.clear();
        postfix_.push_back({nullptr, std::move(name), value});
    } else if (text == "(") {
        operators_.push_back(nullptr);
    } else if (text == ")") {
        understood = CloseParenthesis();
    } else if (!PushOperator(text)) {
        // The last number is the kind of the token without its category bits.
        LogError("invalid operator %s, 0x%x, %d", std::string(text).c_str(), kind, int(kind & 0xF7FFFF));
        understood = false;
    }
    signMayFollow_ = text == "(";
    return understood;
}

bool DefineEvaluator::PushOperator(std::string_view text) {
    const IntegerOperator *operation = FindOperator(text, signMayFollow_ ? 1 : 2);
    if (!operation) operation = FindOperator(text, signMayFollow_ ? 2 : 1); // only + and - have both forms
    if (!operation) return false;
    // Operators with a higher precedence come first. If the precedence is equal, the left one comes first, except for
    // unary operators.
    while (!operators_.empty() && operators_.back()) {
        // A smaller number binds tighter. In 2 + 3 * 4 the + keeps waiting when * arrives; in 2 *
        // 3 + 4 the * is moved first. A unary operator must not move an equal one, because the
        // operand of both is yet to come.
        int next = operation->precedence, waiting = operators_.back()->precedence;
        if (next < waiting || (next == waiting && operation->operands == 1)) break;
        MoveOperator();
    }
    operators_.push_back(operation);
    return true;
}

bool DefineEvaluator::CloseParenthesis() {
    while (!operators_.empty() && operators_.back()) MoveOperator();
    if (operators_.empty()) {
        LogError("Mismatched )");
        return false;
    }
    // Drops the '(' itself, which has no place in postfix order.
    operators_.pop_back();
    return true;
}

void DefineEvaluator::MoveOperator() {
    postfix_.push_back({operators_.back(), {}, 0});
    operators_.pop_back();
}

bool DefineEvaluator::Finish() {
    while (!operators_.empty()) {
        if (!operators_.back()) {
            LogError("Unmatch ( or )");
            return false;
        }
        MoveOperator();
    }
    return true;
}

bool DefineEvaluator::Evaluate(const DefineMap &defines) {
    // The first final result stays, whatever defines are passed later.
    if (state_ != State::Pending) return IsEvaluated();
    if (!ResolveNames(defines)) return false;
    std::vector<int32_t> values;
    bool calculated = Calculate(&values);
    if (calculated && values.empty()) return false; // empty parentheses
    // More than one value remains if operands lack an operator between them, as in "1 2".
    state_ = calculated && values.size() == 1 ? State::Evaluated : State::Failed;
    if (IsEvaluated()) value_ = values.back();
    return IsEvaluated();
}

bool DefineEvaluator::ResolveNames(const DefineMap &defines) {
    for (Item &item : postfix_) {
        if (item.name.empty()) continue;
        if (!defines.Get(item.name, &item.value)) return false;
        // Names found before a failed lookup stay resolved, so the next attempt does not look them
        // up again.
        item.name.clear();
    }
    return true;
}

// Returns false if an operator lacks an operand or a division is invalid.
bool DefineEvaluator::Calculate(std::vector<int32_t> *values) const {
    // 7 - 2 * 3 is stored as 7 2 3 * -, which gives 2 * 3 = 6 and then 7 - 6 = 1.
    for (const Item &item : postfix_) {
        if (!item.operation) {
            values->push_back(item.value);
            continue;
        }
        if (values->size() < size_t(item.operation->operands)) return false;
        // The right operand was pushed last and is on top. A unary operator gets its operand as
        // `right`, with 0 on the left.
        int32_t right = values->back(), left = 0;
        values->pop_back();
        if (item.operation->operands == 2) {
            left = values->back();
            values->pop_back();
        }
        std::optional<int32_t> result = fx::Calculate(*item.operation, left, right);
        if (!result) return false;
        values->push_back(*result);
    }
    return true;
}

} // namespace kivo::fx
