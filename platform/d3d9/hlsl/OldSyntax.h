#pragma once

#include <string>
#include <string_view>

// glslang reads HLSL of later shader models, in which a texture and its sampler are separate. So every old sampler
// becomes a texture here, and all textures share one sampler state. For OpenGL, the two are combined again.

namespace platform::d3d9 {

inline constexpr std::string_view kDefaultPrefix = "_default_";

// Returns text to put in front of a shader. It has the old sampler types, tex2D and similar functions, and replacements
// for functions that glslang gets wrong, unless the shader has a function of the same name.
std::string GetOldSyntaxPreamble(std::string_view text);

// Rewrites old HLSL for glslang. The text must not contain macros or comments. Line numbers stay the same.
// - Removes what only Direct3D's effect files need (`texture` declarations, `sampler_state` blocks, techniques), and
//   the registers of constants.
// - Gives each plain `sampler` the type that it is read as.
// - Turns `uniform` parameters of the entry point into globals, and gives unnamed parameters a name.
// - Adds a constant for each uniform that has an initial value, because glslang ignores those. The constant's name
//   begins with kDefaultPrefix.
std::string RewriteOldSyntax(std::string_view text, std::string_view entryPoint);

} // namespace platform::d3d9
