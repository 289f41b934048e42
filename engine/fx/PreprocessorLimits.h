#pragma once

#include <cstddef>
#include <stdexcept>

namespace kivo::fx {

// Ends the input of a source that would use up the stack or the memory, for which the preprocessor's library has no
// bounds: each parenthesis around a macro's argument takes stack, and thirty macros that each name the one before twice
// make a billion tokens. Sources stay far below all of these. Throws std::length_error.
class PreprocessorLimits {
public:
    void EnterFile(int nestedParentheses) {
        Check(++files_ <= 500, "too many includes");
        Check(nestedParentheses <= 200, "parentheses nested too deep");
    }
    void EnterMacro() { Check(++macroDepth_ <= 200, "macros nested too deep"); }
    void LeaveMacro(size_t tokens) {
        --macroDepth_;
        expandedTokens_ += tokens;
        Check(expandedTokens_ <= 1'000'000, "macros stand for too much text");
    }

private:
    static void Check(bool isWithin, const char *complaint) {
        if (!isWithin) throw std::length_error(complaint);
    }

    int files_ = 0;
    int macroDepth_ = 0;
    size_t expandedTokens_ = 0; // counted again for every macro around them
};

} // namespace kivo::fx
