#pragma once

#include "engine/render/effect/IShaderSemantics.h"

#include <string_view>

namespace kivo::render {

// The semantics that parameters of effects can have. Thread-safe.
struct ShaderSemantics {
    // Returns None for an unknown word. Case-sensitive.
    static ShaderSemantic GetId(std::string_view word);
    // Returns the correct spelling of a word, whatever its case. Null if there is no such word.
    static const char *FindWord(std::string_view word);
};

} // namespace kivo::render
