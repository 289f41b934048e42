#pragma once

#include "engine/fx/KFXGrammar.h"
#include "engine/fx/SourcePosition.h"

#include <cstddef>
#include <memory>
#include <string_view>

namespace kivo::fx {

class DefineMap;
class IncludeOpener;

// Runs the text of a kfx source through a C preprocessor and hands it to the parser, terminal by terminal. The defines
// become macros of the source; the integer values of macros that the source defines are stored back among them. Made
// for one compile. What the constructor takes must outlive it.
class Preprocessor {
public:
    // `file` names the text in messages and is the current file for its includes.
    Preprocessor(std::string_view text, const char *file, DefineMap &defines, IncludeOpener &opener);
    ~Preprocessor();

    // The next terminal. The input ends early, with the reason logged, where it can't be preprocessed or understood.
    KFXGrammar::symbol_type Lex();
    // Reads on to the end, for the macros' values alone.
    void SkipAll();
    bool EndedEarly() const { return endedEarly_; }

    // After the parse: gives those macros their values that use names which were defined later.
    void ResolvePendingDefines();

private:
    class Input;
    struct Token {
        uint32_t kind;         // boost::wave::token_id
        std::string_view text; // until the next one is taken
    };

    // The next token that is more than white space; null at the end. Keeps position_.
    const Token *NextToken();
    template <class Step>
    void Guard(Step step);

    std::unique_ptr<Input> input_;
    Token token_;
    SourcePosition position_; // of the last token, or behind the white space after it
    bool endedEarly_ = false;
};

} // namespace kivo::fx
