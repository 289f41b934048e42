#include "engine/common/NumberText.h"
#include "engine/fx/EffectLog.h"
#include "engine/fx/IntegerRules.h"
#include "engine/fx/KeywordTable.h"
#include "engine/fx/Preprocessor.h"

#include <boost/wave/token_ids.hpp>

namespace kivo::fx {
namespace {

constexpr std::string_view kPunctuators = "{}()[]<>=,:;|^&+-*/%";

// Returns the text between the quotes, without replacing escape sequences.
std::string Unquote(std::string_view text) {
    size_t start = text.find('"') + 1;
    return std::string(text.substr(start, text.rfind('"') - start));
}

} // namespace

KFXGrammar::symbol_type Preprocessor::Lex() {
    using Terminal = KFXGrammar::token;
    const Token *token = NextToken();
    if (!token) return {Terminal::YYEOF, position_};

    std::string_view text = token->text;
    if (const Keyword *keyword = FindKeyword(text)) {
        switch (keyword->terminal) {
        case Terminal::TYPE:
            return {Terminal::TYPE, keyword->type, position_};
        case Terminal::TECHNIQUE:
        case Terminal::PASS:
        case Terminal::SAMPLER_TEXTURE:
            return {keyword->terminal, position_};
        default:
            return {keyword->terminal, int32_t(keyword->value), position_};
        }
    }
    if (text.size() == 1 && kPunctuators.find(text[0]) != text.npos) return {text[0], position_};
    switch (token->kind) {
    case boost::wave::T_IDENTIFIER:
        return {Terminal::IDENTIFIER, std::string(text), position_};
    case boost::wave::T_STRINGLIT:
        return {Terminal::STRING, Unquote(text), position_};
    case boost::wave::T_FLOATLIT: {
        double value = 0; // rounded twice, like in stored effects
        common::ReadNumber(text, value);
        return {Terminal::FLOAT, float(value), position_};
    }
    case boost::wave::T_INTLIT:
        if (int32_t value; ParseInteger(text, &value)) return {Terminal::INTEGER, value, position_};
        break;
    default:
        LogErrorAt(position_, ("Unknown Symbol " + std::string(text)).c_str());
    }
    endedEarly_ = true;
    return {Terminal::YYEOF, position_};
}

} // namespace kivo::fx
