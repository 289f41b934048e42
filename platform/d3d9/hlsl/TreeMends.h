#pragma once

#include <string_view>

namespace glslang {
class TIntermediate;
}

namespace platform::d3d9 {

// Puts right what glslang makes of HLSL's operators: `*` multiplies matrices element by element, `%` has the sign of
// its first number, and several elements of a matrix at once (`m._41_42_43`) are a vector. The text is the one that was
// parsed.
void MendTree(glslang::TIntermediate &tree, std::string_view text);

} // namespace platform::d3d9
