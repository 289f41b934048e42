#pragma once

#include "platform/d3d9/hlsl/Defaults.h"

#include <string_view>

namespace glslang {
class TIntermediate;
}

namespace platform::d3d9 {

// Puts right what glslang makes of HLSL's operators: `*` multiplies matrices element by element, `%` has the sign of
// its first number, and several elements of a matrix at once (`m._41_42_43`) are a vector. The text is the one that was
// parsed.
void MendTree(glslang::TIntermediate &tree, std::string_view text);

// Of the constants whose names begin so.
Defaults ReadDefaults(const glslang::TIntermediate &tree, std::string_view prefix);

} // namespace platform::d3d9
