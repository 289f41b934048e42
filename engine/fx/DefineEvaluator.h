#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace kivo::fx {

class DefineMap;
struct IntegerOperator;

// Calculates the integer value of one object-like macro in a source. Names in its definition are looked up among the
// defines, and are not expanded as macros. Call PushToken for each token of the definition, then Finish, and then
// Evaluate until it succeeds.
class DefineEvaluator {
public:
    // `kind` is the preprocessor's token id. Without `defines`, all names are looked up by Evaluate. If the definition
    // cannot have a value, logs the reason and returns false.
    bool PushToken(std::string_view text, uint32_t kind, const DefineMap *defines);
    bool Finish();
    // Returns false while a name is unknown. If the definition makes no sense or divides by zero, always returns false.
    bool Evaluate(const DefineMap &defines);

    bool IsEvaluated() const { return state_ == State::Evaluated; }
    int32_t GetValue() const { return value_; }

private:
    enum class State { Pending, Evaluated, Failed };

    struct Item {
        const IntegerOperator *operation; // applies to the items before it; null for an operand
        std::string name;                 // name of an operand without a known value
        int32_t value;
    };

    bool PushOperator(std::string_view text);
    bool CloseParenthesis();
    void MoveOperator();
    bool ResolveNames(const DefineMap &defines);
    bool Calculate(std::vector<int32_t> *values) const;

    std::vector<Item> postfix_;
    std::vector<const IntegerOperator *> operators_; // not yet in postfix_; null stands for '('
    bool signMayFollow_ = true;                      // at the start and after '('; elsewhere + and - are binary
    State state_ = State::Pending;
    int32_t value_ = 0;
};

} // namespace kivo::fx
