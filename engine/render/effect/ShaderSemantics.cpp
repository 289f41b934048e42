/*
 * Translates between semantic words and their ids, and corrects the case of a word. Both tables
 * are generated from the list KIVO_SHADER_SEMANTICS, so a word that is added there is known to
 * both functions.
 */
#include "engine/render/effect/ShaderSemantics.h"

#include "engine/framework/Text.h"

#include <algorithm>
#include <unordered_map>

namespace kivo::render {

ShaderSemantic ShaderSemantics::GetId(std::string_view word) {
#define KIVO_ROW(word, id) {#word, ShaderSemantic::word},
    // The keys are views of string literals, so they need no storage of their own.
    static const auto &ids = *new std::unordered_map<std::string_view, ShaderSemantic>{KIVO_SHADER_SEMANTICS(KIVO_ROW)};
#undef KIVO_ROW
    const auto found = ids.find(word);
    return found == ids.end() ? ShaderSemantic::None : found->second;
}

const char *ShaderSemantics::FindWord(std::string_view word) {
#define KIVO_WORD(word, id) #word,
    static constexpr const char *words[] = {KIVO_SHADER_SEMANTICS(KIVO_WORD)};
#undef KIVO_WORD
    const auto found = std::ranges::find_if(words, [&](const char *known) { return sys::EqualsNoCase(known, word); });
    return found == std::end(words) ? nullptr : *found;
}

} // namespace kivo::render
