/*
 * Finds the id of a semantic by its word, in a map built once from the list KIVO_SHADER_SEMANTICS.
 * Unknown words give None.
 */
#include "engine/render/material/ShaderSemantics.h"

#include <unordered_map>

namespace kivo::render {

ShaderSemantic ShaderSemantics::GetId(std::string_view word) {
#define KIVO_ROW(word, id) {#word, ShaderSemantic::word},
    static const auto &ids = *new std::unordered_map<std::string_view, ShaderSemantic>{KIVO_SHADER_SEMANTICS(KIVO_ROW)};
#undef KIVO_ROW
    const auto found = ids.find(word);
    return found == ids.end() ? ShaderSemantic::None : found->second;
}

} // namespace kivo::render
