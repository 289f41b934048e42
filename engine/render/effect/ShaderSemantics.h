#pragma once

#include "engine/render/effect/IShaderSemantics.h"

#include <string_view>

namespace kivo::render {

// The words that effects write behind their parameters. Any thread may ask.
struct ShaderSemantics {
    // None for a word without a meaning; letter case counts.
    static ShaderSemantic GetId(std::string_view word);
    // The word as it is written, for one in whatever letter case; null when there is none.
    static const char *FindWord(std::string_view word);
};

} // namespace kivo::render
