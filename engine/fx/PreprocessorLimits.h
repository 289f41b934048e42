#pragma once

#include <cstddef>
#include <stdexcept>

namespace kivo::fx {

// Ends the input before a source uses up the stack or the memory, because the preprocessor library has no limits. Each
// parenthesis around a macro argument takes stack. Thirty macros that each contain the previous one twice create a
// billion tokens. Normal sources stay far below these limits. Throws std::length_error.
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
    size_t expandedTokens_ = 0; // nested macros count several times
};

} // namespace kivo::fx
