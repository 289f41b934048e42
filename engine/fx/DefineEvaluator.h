#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace kivo::fx {

class DefineMap;
struct IntegerOperator;

// Gives one object-like macro of a source its integer value. Names in the definition are looked up among the defines,
// never expanded as macros. Takes the definition's tokens one by one, then Finish, then Evaluate until it succeeds.
class DefineEvaluator {
public:
    // `kind` is the preprocessor's token id. Without defines every name waits for Evaluate. False, with the reason
    // logged, when the definition can have no value.
    bool PushToken(std::string_view text, uint32_t kind, const DefineMap *defines);
    bool Finish();
    // False while a name is unknown, and for good when the definition makes no sense or divides by zero.
    bool Evaluate(const DefineMap &defines);

    bool IsEvaluated() const { return state_ == State::Evaluated; }
    int32_t GetValue() const { return value_; }

private:
    enum class State { Pending, Evaluated, Failed };

    struct Item {
        const IntegerOperator *operation; // applies to what stands before it; null for an operand
        std::string name;                 // of an operand whose value is not known yet
        int32_t value;
    };

    bool PushOperator(std::string_view text);
    bool CloseParenthesis();
    void MoveOperator();
    bool ResolveNames(const DefineMap &defines);
    bool Calculate(std::vector<int32_t> *values) const;

    std::vector<Item> postfix_;
    std::vector<const IntegerOperator *> operators_; // not yet in postfix_; null stands for '('
    bool signMayFollow_ = true;                      // at the start and after '(': elsewhere + and - take two operands
    State state_ = State::Pending;
    int32_t value_ = 0;
};

} // namespace kivo::fx
