#pragma once

#include "engine/fx/KFXGrammar.h"
#include "engine/fx/SourcePosition.h"

#include <cstddef>
#include <memory>
#include <string_view>

namespace kivo::fx {

class DefineMap;
class IncludeOpener;

// Runs a C preprocessor on the text of a kfx source and returns the tokens for the parser. The defines become macros.
// If the source defines macros with integer values, these are added to the defines. Used for one compilation. All
// constructor arguments must outlive it.
class Preprocessor {
public:
    // `file` is the name of the text in messages, and the current file for its includes.
    Preprocessor(std::string_view text, const char *file, DefineMap &defines, IncludeOpener &opener);
    ~Preprocessor();

    // Returns the next token for the parser. If preprocessing fails, logs the reason and ends the input.
    KFXGrammar::symbol_type Lex();
    // Reads to the end, only to get the values of the macros.
    void SkipAll();
    bool EndedEarly() const { return endedEarly_; }

    // Call after parsing. Calculates the macros that use names which are defined later.
    void ResolvePendingDefines();

private:
    class Input;
    struct Token {
        uint32_t kind;         // boost::wave::token_id
        std::string_view text; // valid until the next token is read
    };

    // Returns the next token that is not white space, or null at the end. Sets position_.
    const Token *NextToken();
    template <class Step>
    void Guard(Step step);

    std::unique_ptr<Input> input_;
    Token token_;
    SourcePosition position_; // of the last token, or after the white space that follows it
    bool endedEarly_ = false;
};

} // namespace kivo::fx
