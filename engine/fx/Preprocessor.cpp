// The library asserts that no included file has the same name as a folder, but a source may contain such a name.
#define BOOST_DISABLE_ASSERTS
// A source needs dozens of the library's lexers, and each creates the texts of all keywords. With std::string, these do
// not allocate memory.
#define BOOST_WAVE_STRINGTYPE_USE_STDSTRING 1
// Compile the library's lexer and grammars here. The shared library has a token pool of its own, and memory leaks if
// tokens from one pool are returned to the other.
#define BOOST_WAVE_SEPARATE_LEXER_INSTANTIATION 0
#define BOOST_WAVE_SEPARATE_GRAMMAR_INSTANTIATION 0

#include "engine/fx/Preprocessor.h"

#include "engine/fx/Condition.h"
#include "engine/fx/DefineEvaluator.h"
#include "engine/fx/DefineMap.h"
#include "engine/fx/IncludeOpener.h"
#include "engine/fx/PreprocessorLimits.h"
#include "engine/fx/SourceCode.h"

#include <boost/algorithm/string/replace.hpp>
#include <boost/wave.hpp>
#include <boost/wave/cpplexer/cpp_lex_iterator.hpp>
#include <boost/wave/cpplexer/cpp_lex_token.hpp>
#include <boost/wave/cpplexer/re2clex/cpp_re2c_lexer.hpp>
#include <boost/wave/grammars/cpp_defined_grammar.hpp>
#include <boost/wave/grammars/cpp_grammar.hpp>
#include <boost/wave/grammars/cpp_has_include_grammar.hpp>
#include <boost/wave/grammars/cpp_predef_macros_grammar.hpp>

#include <map>
#include <mutex>
#include <optional>
#include <ranges>
#include <set>
#include <stdexcept>

// Only this file includes all of Boost.Wave, because compiling it takes long.

// Replaces the library's own evaluation of conditions, which crashes on long conditions, and if the smallest number is
// divided by -1.
template <>
bool boost::wave::grammars::expression_grammar_gen<boost::wave::cpplexer::lex_token<>>::evaluate(
    const token_sequence_type::const_iterator &first, const token_sequence_type::const_iterator &last,
    const token_type::position_type &position, bool, value_error &) {
    std::vector<std::string_view> tokens;
    for (const token_type &token : std::ranges::subrange(first, last)) {
        const auto kind = token_id(token);
        const auto &text = token.get_value();
        if (IS_CATEGORY(kind, OperatorTokenType)) // "and" is "&&"
            tokens.push_back(get_token_value(BASE_TOKEN(kind)));
        else if (!IS_CATEGORY(kind, WhiteSpaceTokenType) && !IS_CATEGORY(kind, EOLTokenType) && !text.empty())
            tokens.emplace_back(text.data(), text.size());
    }
    try {
        return kivo::fx::EvaluateCondition(tokens);
    } catch (const std::invalid_argument &failure) {
        throw preprocess_exception(failure.what(), preprocess_exception::ill_formed_expression, position.get_line(),
                                   position.get_column(), position.get_file().c_str());
    }
}

namespace kivo::fx {
namespace {

namespace wave = boost::wave;

// If the main text has this name, the library does not look for a file.
constexpr char kMainFile[] = "<Unknown>";

std::string_view View(const BOOST_WAVE_STRINGTYPE &text) { return {text.data(), text.size()}; }

// Also ends the last line. If the line break is missing, the library reports a warning and ends the input there.
std::string CleanText(std::string text) {
    RemoveByteOrderMark(text);
    if (!text.ends_with('\n')) text += '\n';
    return text;
}

// Used by the library's hooks and its file reader.
struct Host {
    const char *mainFile;
    DefineMap &defines;
    IncludeOpener &opener;
    // False while the compiler's own defines are turned into macros. In that time they are neither looked up nor
    // stored. Each of them stays pending, so that it is restored at the end if the source only removes it.
    bool isSetUp = false;
    std::map<std::string, DefineEvaluator> pending;
    PreprocessorLimits limits;

    template <class Tokens>
    void DefineMacro(const std::string &name, const Tokens &definition) {
        if (definition.empty()) {
            if (isSetUp) defines.Set(name, 1, true);
            return;
        }
        DefineEvaluator evaluator;
        for (const auto &token : definition)
            if (!evaluator.PushToken(View(token.get_value()), wave::token_id(token), isSetUp ? &defines : nullptr))
                return;
        if (!evaluator.Finish()) return;
        if (isSetUp && evaluator.Evaluate(defines))
            defines.Set(name, evaluator.GetValue(), true);
        else
            pending.insert_or_assign(name, std::move(evaluator));
    }
};

struct PreprocessHook : wave::context_policies::default_preprocessing_hooks {
    explicit PreprocessHook(Host *host) : host(host) {}

    template <class Context, class Token, class Parameters, class Tokens>
    void defined_macro(const Context &, const Token &name, bool hasParameters, const Parameters &,
                       const Tokens &definition, bool isPredefined) {
        if (!hasParameters && !isPredefined) host->DefineMacro(name.get_value().c_str(), definition);
    }
    template <class Context, class Token>
    void undefined_macro(const Context &, const Token &name) {
        if (host->isSetUp) host->defines.Erase(name.get_value().c_str());
    }
    // Skip all #pragma directives, because the library crashes if one is empty. PreprocessIncluder handles #pragma
    // once.
    template <class Context, class Token>
    bool found_directive(const Context &, const Token &directive) {
        return wave::token_id(directive) == wave::T_PP_PRAGMA;
    }
    template <class Context, class Token, class Parameters, class Tokens, class Arguments, class Iterator>
    bool expanding_function_like_macro(const Context &, const Token &, const Parameters &, const Tokens &,
                                       const Token &, const Arguments &, const Iterator &, const Iterator &) {
        host->limits.EnterMacro();
        return false;
    }
    template <class Context, class Token, class Tokens>
    bool expanding_object_like_macro(const Context &, const Token &, const Tokens &, const Token &) {
        host->limits.EnterMacro();
        return false;
    }
    template <class Context, class Tokens>
    void rescanned_macro(const Context &, const Tokens &result) {
        host->limits.LeaveMacro(result.size());
    }
    template <class Context>
    bool locate_include_file(Context &context, std::string &name, bool, const char *, std::string &,
                             std::string &path) {
        // The library would treat \n in a name as a line break.
        boost::algorithm::replace_all(name, "\n", "\\n");
        const std::string &current = context.get_current_filename();
        return host->opener.Locate(current == kMainFile ? host->mainFile : current, name, path);
    }

    Host *host;
};

struct PreprocessIncluder {
    template <class File>
    class inner {
    public:
        template <class Position>
        static void init_iterators(File &file, const Position &directive, wave::language_support language) {
            Host &host = *file.ctx.get_hooks().host;
            std::string text;
            if (!host.opener.Open(file.filename.c_str(), text))
                BOOST_WAVE_THROW_CTX(file.ctx, wave::preprocess_exception, bad_include_file, file.filename.c_str(),
                                     directive);
            file.text_ = CleanText(std::move(text));
            const std::string code = BlankCommentsAndStrings(file.text_);
            host.limits.EnterFile(CountNestedParentheses(code));
            if (HasPragmaOnce(code)) file.ctx.add_pragma_once_header(file.filename.c_str(), "");
            const char *start = file.text_.data();
            file.first = {start, start + file.text_.size(), Position(file.filename), language};
            file.last = {};
        }

    private:
        std::string text_;
    };
};

using Lexer = wave::cpplexer::lex_iterator<wave::cpplexer::lex_token<>>;
using Context = wave::context<const char *, Lexer, PreprocessIncluder, PreprocessHook>;

Context MakeContext(const std::string &text, Host *host) {
    // For __DATE__, the library calls a function for the local time that is not thread-safe.
    static std::mutex lock;
    std::lock_guard guard(lock);
    return Context(text.data(), text.data() + text.size(), kMainFile, PreprocessHook(host));
}

} // namespace

class Preprocessor::Input {
public:
    Input(std::string_view text, const char *file, DefineMap &defines, IncludeOpener &opener)
        : host_{file, defines, opener}, text_(CleanText(std::string(text))), context_(MakeContext(text_, &host_)) {
        host_.limits.EnterFile(CountNestedParentheses(BlankCommentsAndStrings(text_)));
        for (const auto &[name, value] : defines) AddMacro(name, value);
        host_.isSetUp = true;
        next_ = context_.begin();
    }

    // Returns the next token, which is valid until the following call. Null at the end.
    const Context::token_type *Take() {
        if (started_) ++next_;
        started_ = true;
        return next_ == end_ ? nullptr : &*next_;
    }

    SourcePosition PositionOf(const Context::position_type &position) {
        return {InternFile(View(position.get_file())), uint32_t(position.get_line()), uint32_t(position.get_column())};
    }
    // The library uses names in angle brackets for itself. Replace them with the main file.
    const char *InternFile(std::string_view file) {
        if (file.starts_with('<')) return host_.mainFile;
        if (file != lastFile_) lastFile_ = *files_.emplace(file).first;
        return lastFile_.data();
    }

    void ResolvePendingDefines() {
        for (bool progress = true; progress;) {
            progress = false;
            for (auto &[name, evaluator] : host_.pending) {
                if (evaluator.IsEvaluated() || !evaluator.Evaluate(host_.defines)) continue;
                host_.defines.Set(name, evaluator.GetValue(), false);
                progress = true;
            }
        }
        for (auto &[name, evaluator] : host_.pending)
            if (!evaluator.IsEvaluated()) LogWarning("Failed to derivate the value of definition %s", name.c_str());
    }

private:
    // Defines the macro as tokens, because the source may then define the same value again. This is not possible for a
    // macro that is given as text.
    void AddMacro(const std::string &name, int value) {
        Context::token_sequence_type definition;
        std::string digits = std::to_string(value);
        if (value < 0) {
            definition.emplace_back(wave::T_MINUS, "-", Context::position_type());
            digits.erase(0, 1);
        }
        definition.emplace_back(wave::T_PP_NUMBER, digits.c_str(), Context::position_type());
        std::vector<Context::token_type> noParameters;
        context_.add_macro_definition(name, Context::position_type(), false, noParameters, definition);
    }

    Host host_;
    std::string text_;
    Context context_;
    Context::iterator_type next_, end_;
    bool started_ = false;
    std::set<std::string, std::less<>> files_; // referred to by positions
    std::string_view lastFile_ = "";
};

Preprocessor::Preprocessor(std::string_view text, const char *file, DefineMap &defines, IncludeOpener &opener) {
    position_.file = file;
    Guard([&] { input_ = std::make_unique<Input>(text, file, defines, opener); });
}

Preprocessor::~Preprocessor() = default;

// Runs a step of the library. If it throws an exception, the input ends.
template <class Step>
void Preprocessor::Guard(Step step) {
    auto endInput = [this](const SourcePosition &position, const char *reason) {
        LogErrorAt(position, reason);
        endedEarly_ = true;
    };
    auto positionOf = [this](const auto &failure) -> SourcePosition {
        const char *file = input_ ? input_->InternFile(failure.file_name()) : position_.file;
        return {file, uint32_t(failure.line_no()), uint32_t(failure.column_no())};
    };
    try {
        step();
    } catch (const wave::cpp_exception &failure) {
        endInput(positionOf(failure), failure.description());
    } catch (const wave::cpplexer::cpplexer_exception &failure) {
        endInput(positionOf(failure), failure.description());
    } catch (const std::exception &failure) { // from the system: file name too long, or out of memory
        endInput(position_, failure.what());
    }
}

const Preprocessor::Token *Preprocessor::NextToken() {
    bool inLineDirective = false; // the position after #line is that of the next token
    while (!endedEarly_) {
        const Context::token_type *token = nullptr;
        Guard([&] { token = input_->Take(); });
        if (!token) break;
        token_ = {wave::token_id(*token), View(token->get_value())};
        if (IS_CATEGORY(token_.kind, wave::EOLTokenType) || token_.kind == wave::T_EOF) {
            inLineDirective = false;
        } else if (token_.kind == wave::T_PP_LINE) {
            inLineDirective = true;
        } else if (inLineDirective) {
            continue;
        } else if (IS_CATEGORY(token_.kind, wave::WhiteSpaceTokenType)) {
            position_.column += uint32_t(token_.text.size());
        } else {
            position_ = input_->PositionOf(token->get_position());
            return &token_;
        }
    }
    return nullptr;
}

void Preprocessor::SkipAll() {
    while (NextToken()) {
    }
}

void Preprocessor::ResolvePendingDefines() {
    if (input_) input_->ResolvePendingDefines();
}

} // namespace kivo::fx
