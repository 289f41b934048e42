#pragma once

#include "platform/d3d9/hlsl/Defaults.h"

#include <string_view>

namespace glslang {
class TIntermediate;
}

namespace platform::d3d9 {

// Corrects how glslang treats some operators of HLSL: `*` multiplies matrices element by element, the result of `%` has
// the sign of its first operand, and several elements of a matrix (`m._41_42_43`) are a vector. `text` is the text that
// was parsed.
void FixTree(glslang::TIntermediate &tree, std::string_view text);

// Returns the values of the constants whose names begin with `prefix`.
Defaults ReadDefaults(const glslang::TIntermediate &tree, std::string_view prefix);

} // namespace platform::d3d9
