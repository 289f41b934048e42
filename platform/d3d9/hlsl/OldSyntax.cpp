#include "platform/d3d9/hlsl/OldSyntax.h"

#include <algorithm>
#include <cctype>
#include <span>
#include <vector>

namespace platform::d3d9 {

namespace {

constexpr const char kOldTypes[] = R"(
#define uint int
#define sampler1D Texture2D
#define sampler2D Texture2D
#define sampler3D Texture3D
#define samplerCUBE TextureCube
SamplerState _states;

#define _READERS(name, Kind, Place, part) \
    float4 name(Kind t, Place p) { return t.Sample(_states, p); } \
    float4 name(Kind t, Place p, Place dx, Place dy) { return t.SampleGrad(_states, p, dx, dy); } \
    float4 name##grad(Kind t, Place p, Place dx, Place dy) { return t.SampleGrad(_states, p, dx, dy); } \
    float4 name##proj(Kind t, float4 p) { return t.Sample(_states, p.part / p.w); } \
    float4 name##lod(Kind t, float4 p) { return t.SampleLevel(_states, p.part, p.w); } \
    float4 name##bias(Kind t, float4 p) { return t.SampleBias(_states, p.part, p.w); }
_READERS(_tex2D, Texture2D, float2, xy)
_READERS(_tex3D, Texture3D, float3, xyz)
_READERS(_texCUBE, TextureCube, float3, xyz)

#define tex1D(t, p) _tex2D(t, float2((p).x, 0.5))
#define tex2D _tex2D
#define tex2Dgrad _tex2Dgrad
#define tex2Dproj _tex2Dproj
#define tex2Dlod _tex2Dlod
#define tex2Dbias _tex2Dbias
#define tex3D _tex3D
#define tex3Dgrad _tex3Dgrad
#define tex3Dproj _tex3Dproj
#define tex3Dlod _tex3Dlod
#define tex3Dbias _tex3Dbias
#define texCUBE _texCUBE
#define texCUBEgrad _texCUBEgrad
#define texCUBEproj _texCUBEproj
#define texCUBElod _texCUBElod
#define texCUBEbias _texCUBEbias

#define _OF_EACH_SIZE(FUNCTION) FUNCTION(float) FUNCTION(float2) FUNCTION(float3) FUNCTION(float4)
#define _OF_MATRICES(name, and) \
    bool name(float2x2 m) { return name(m[0]) and name(m[1]); } \
    bool name(float3x3 m) { return name(m[0]) and name(m[1]) and name(m[2]); } \
    bool name(float4x4 m) { return name(m[0]) and name(m[1]) and name(m[2]) and name(m[3]); }
)";

// glslang's versions of these functions return wrong numbers, or become GLSL that no driver accepts. Their names are
// replaced with those of ours.
struct Function {
    std::string_view name, definition;
};
constexpr Function kOwnFunctions[] = {
    {"any", R"(
#define _ANY(T) bool _any(T x) { return dot(x != 0 ? (T)1 : (T)0, (T)1) != 0; }
_OF_EACH_SIZE(_ANY)
_OF_MATRICES(_any, ||)
)"},
    {"all", R"(
#define _ALL(T) bool _all(T x) { return dot(x == 0 ? (T)1 : (T)0, (T)1) == 0; }
_OF_EACH_SIZE(_ALL)
_OF_MATRICES(_all, &&)
)"},
    {"fmod", R"(
#define _FMOD(T) T _fmod(T x, T y) { return x % y; }
_OF_EACH_SIZE(_FMOD)
)"},
    {"ldexp", R"(
#define _LDEXP(T) T _ldexp(T x, T exponent) { return x * exp2(exponent); }
_OF_EACH_SIZE(_LDEXP)
)"},
    {"frexp", R"(
#define _FREXP(T) \
    T _frexp(T x, out T exponent) { \
        exponent = x == 0 ? 0 : ((asint(x) >> 23) & 255) - 126; \
        return x == 0 ? x : asfloat((asint(x) & 0x807fffff) | 0x3f000000); \
    }
_OF_EACH_SIZE(_FREXP)
)"},
    {"lit", R"(
float4 _lit(float diffuse, float specular, float power) {
    return float4(1, max(diffuse, 0), min(diffuse, specular) < 0 ? 0 : pow(specular, power), 1);
}
)"},
};

using Token = std::string_view; // into the text

bool IsWordLetter(char c) { return std::isalnum(uint8_t(c)) || c == '_'; }

// Splits a text into words, quoted strings and single characters.
std::vector<Token> Split(std::string_view text) {
    std::vector<Token> tokens;
    while (!text.empty()) {
        size_t length = 1;
        if (text[0] == '"')
            length = std::min(text.find('"', 1), text.size() - 1) + 1;
        else if (IsWordLetter(text[0]))
            length = size_t(std::ranges::find_if_not(text, IsWordLetter) - text.begin());
        if (!std::isspace(uint8_t(text[0]))) tokens.push_back(text.substr(0, length));
        text.remove_prefix(length);
    }
    return tokens;
}

class Rewriter {
public:
    explicit Rewriter(std::string_view text) : rest_(text), tokens_(Split(text)) {}

    std::string Run() {
        for (size_t at = 0; at < tokens_.size(); ++at) at = Rewrite(at);
        return result_.append(rest_);
    }

private:
    Token At(size_t index) const { return index < tokens_.size() ? tokens_[index] : Token(); }
    bool IsName(size_t index) const { return !At(index).empty() && IsWordLetter(At(index)[0]); }

    // Returns the last token that it has handled.
    size_t Rewrite(size_t at) {
        constexpr Token textures[] = {"texture", "texture1D", "texture2D", "texture3D", "textureCUBE", "Texture"};
        const Token word = At(at);
        if (std::ranges::count(textures, word) && IsName(at + 1) && Token(";<:").find(At(at + 2)) != Token::npos)
            return Replace(at, FindDeclarationEnd(at), ";");
        if (word == "=" && At(at + 1) == "sampler_state") return Replace(at, FindBlockEnd(at), "");
        if (word == "technique" && (At(at + 1) == "{" || At(at + 2) == "{")) return Replace(at, FindBlockEnd(at), "");
        // Remove the qualifiers: every global is a uniform, but glslang does not treat a `uniform const` as one.
        if (const size_t end = FindQualifiersEnd(at); std::count(&tokens_[at], &tokens_[at] + (end - at), "uniform"))
            return Replace(at, end - 1, "");
        // For `(float3x4)0`, glslang fills the matrix with the bits of an integer, and half of them are undefined. So
        // convert the number to a float first.
        if ((word.starts_with("float") || word.starts_with("half")) && At(at + 1) == ")" && IsName(at + 2) &&
            std::isdigit(uint8_t(At(at + 2)[0])))
            return Replace(at + 1, at + 1, ")(float)");
        if (word == "sampler" && IsName(at + 1)) return Replace(at, at, FindSamplerType(At(at + 1)));
        if (word == ":" && At(at + 1) == "register" && At(at + 4) == ")" && !At(at + 3).starts_with('s') &&
            !At(at + 3).starts_with('S'))
            return Replace(at, at + 4, "");
        return at;
    }

    // Skips `uniform`, and the qualifiers that mean nothing more beside it. They may be in any order.
    size_t FindQualifiersEnd(size_t at) const {
        constexpr Token qualifiers[] = {"uniform", "const", "extern", "shared", "in"};
        while (std::ranges::count(qualifiers, At(at))) ++at;
        return at;
    }

    // Returns the semicolon that ends the declaration. Annotations before it contain semicolons, too.
    size_t FindDeclarationEnd(size_t at) const {
        for (bool isAnnotation = false; at + 1 < tokens_.size() && (isAnnotation || At(at) != ";"); ++at)
            if (At(at) == "<" || At(at) == ">") isAnnotation = At(at) == "<";
        return at;
    }

    size_t FindBlockEnd(size_t at) const {
        for (int depth = 0; at + 1 < tokens_.size(); ++at) {
            if (At(at) == "{") ++depth;
            if (At(at) == "}" && --depth <= 0) break;
        }
        return at;
    }

    const char *FindSamplerType(Token name) const {
        for (size_t at = 0; at < tokens_.size(); ++at) {
            if (At(at + 1) != "(" || At(at + 2) != name) continue;
            if (At(at).starts_with("texCUBE")) return "samplerCUBE";
            if (At(at).starts_with("tex3D")) return "sampler3D";
        }
        return "sampler2D";
    }

    size_t Replace(size_t first, size_t last, std::string_view replacement) {
        const std::string_view old(tokens_[first].begin(), tokens_[last].end());
        result_.append(rest_.begin(), old.begin()).append(replacement);
        result_.append(size_t(std::ranges::count(old, '\n')), '\n');
        rest_ = {old.end(), rest_.end()};
        return last;
    }

    std::string_view rest_; // not yet in the result
    const std::vector<Token> tokens_;
    std::string result_;
};

// Returns the position where the name of a parameter is missing, which is after its type. Null if it has a name.
const char *FindMissingName(const Token *first, const Token *end) {
    constexpr Token modifiers[] = {"in", "out", "inout", "const", "linear", "centroid", "nointerpolation"};
    first = std::find_if(first, end, [&](Token token) { return !std::ranges::count(modifiers, token); });
    if (first == end || !IsWordLetter((*first)[0]) || (first + 1 != end && IsWordLetter(first[1][0]))) return nullptr;
    return first->data() + first->size();
}

// glslang does not support two kinds of parameters in the entry point. `uniform` parameters are constants like any
// other, so they are moved in front of the function. Parameters without a name get one.
std::string FixParameters(std::string_view text, Token entryPoint) {
    const std::vector<Token> tokens = Split(text);
    const auto place = [&](size_t index) { return size_t(tokens[index].data() - text.data()); };
    size_t name = 1;
    while (name + 1 < tokens.size() &&
           !(IsWordLetter(tokens[name - 1][0]) && tokens[name] == entryPoint && tokens[name + 1] == "("))
        ++name;

    std::string result(text), globals;
    std::vector<size_t> missingNames;
    bool hasKept = false;
    int depth = 1;
    for (size_t first = name + 2, at = first; at < tokens.size() && depth; ++at) {
        depth += (tokens[at] == "(") - (tokens[at] == ")");
        if (depth > 1 || (depth == 1 && tokens[at] != ",")) continue;
        const bool isUniform = std::count(&tokens[first], &tokens[at], "uniform");
        if (isUniform) {
            const size_t length = place(at) - place(first);
            globals.append(text, place(first), length) += ';';
            result.replace(place(first), length, length, ' ');
        } else if (const char *missing = FindMissingName(&tokens[first], &tokens[at])) {
            missingNames.push_back(size_t(missing - text.data()));
        }
        if (tokens[first - 1] == "," && (isUniform || !hasKept)) result[place(first - 1)] = ' ';
        hasKept |= !isUniform;
        first = at + 1;
    }
    for (; !missingNames.empty(); missingNames.pop_back())
        result.insert(missingNames.back(), " _unnamed" + std::to_string(missingNames.size()));
    return globals.empty() ? result : result.insert(place(name - 1), globals);
}

// For `float a[2] : register(c3) = {1, 2}, b = 3`, returns a constant for each variable that has a value.
std::string WriteDefaults(std::span<const Token> statement) {
    constexpr Token qualifiers[] = {"extern", "const", "shared", "volatile", "row_major", "column_major"};
    constexpr Token others[] = {"static", "typedef", "struct", "string", "groupshared"};
    size_t at = 0;
    auto is = [&](const char *sign) { return at < statement.size() && statement[at] == sign; };
    auto skipPast = [&](const char *sign) {
        while (at < statement.size() && !is(sign)) ++at;
        ++at;
    };
    auto textTo = [&](size_t first) { // up to the token before `at`
        std::string text(statement[first].begin(), statement[at - 1].end());
        std::ranges::replace(text, '\n', ' ');
        return text;
    };
    while (at < statement.size() && std::ranges::count(qualifiers, statement[at])) ++at;
    if (at == statement.size() || !IsWordLetter(statement[at][0]) || std::ranges::count(others, statement[at]))
        return "";
    const size_t typeBegin = at++;
    if (is("<")) skipPast(">");
    if (at >= statement.size()) return "";
    const std::string type = textTo(typeBegin);

    std::string defaults;
    for (; at < statement.size(); ++at) { // each pass starts at a name
        const size_t name = at++;
        while (is("[")) skipPast("]");
        const std::string declarator = at <= statement.size() ? textTo(name) : "";
        while (at < statement.size() && !is("=") && !is(","))
            is("<") ? skipPast(">") : is("(") ? skipPast(")") : void(++at);
        if (!is("=")) continue;
        const size_t value = at;
        for (int depth = 0; at < statement.size() && (depth || !is(",")); ++at)
            depth += (is("(") || is("{") || is("[")) - (is(")") || is("}") || is("]"));
        defaults.append(" static const ").append(type) += ' ';
        defaults.append(kDefaultPrefix).append(declarator).append(textTo(value)) += ';';
    }
    return defaults;
}

std::string AddDefaults(std::string_view text) {
    const std::vector<Token> tokens = Split(text);
    std::string result;
    size_t first = 0;
    int depth = 0;
    bool hasValue = false, isAnnotation = false; // isAnnotation is also set inside `vector<float, 3>`
    for (size_t at = 0; at < tokens.size(); ++at) {
        const Token token = tokens[at];
        const bool isOutside = !depth && !hasValue;
        if (isAnnotation || (isOutside && token == "<")) {
            isAnnotation = token != ">";
            continue;
        }
        depth += (token == "(" || token == "{") - (token == ")" || token == "}");
        hasValue |= isOutside && token == "=";
        if (depth || (token != ";" && (token != "}" || hasValue))) continue;
        if (hasValue) {
            const char *end = token.data() + token.size();
            result.append(text.data(), end).append(WriteDefaults(std::span(tokens).subspan(first, at - first)));
            text.remove_prefix(size_t(end - text.data()));
        }
        first = at + 1;
        hasValue = false;
    }
    return result.append(text);
}

} // namespace

std::string GetOldSyntaxPreamble(std::string_view text) {
    constexpr Token statements[] = {"return", "else", "do"};
    const std::vector<Token> tokens = Split(text);
    // If there is a type in front of the name, the function is declared there, not called.
    const auto isDeclared = [&](size_t at) {
        return at > 0 && at + 1 < tokens.size() && tokens[at + 1] == "(" && IsWordLetter(tokens[at - 1][0]) &&
               !std::ranges::count(statements, tokens[at - 1]);
    };
    std::string preamble = kOldTypes;
    for (const auto &[name, definition] : kOwnFunctions) {
        bool isUsed = false, isShaders = false;
        for (size_t at = 0; at < tokens.size(); ++at) {
            if (tokens[at] != name) continue;
            isUsed = true;
            isShaders |= isDeclared(at);
        }
        if (!isUsed || isShaders) continue;
        preamble.append(definition).append("#define ").append(name).append(" _").append(name) += '\n';
    }
    return preamble;
}

std::string RewriteOldSyntax(std::string_view text, std::string_view entryPoint) {
    return AddDefaults(Rewriter(FixParameters(text, entryPoint)).Run());
}

} // namespace platform::d3d9
