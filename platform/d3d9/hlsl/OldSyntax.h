#pragma once

#include <string>
#include <string_view>

// glslang reads the HLSL of later shader models, where a texture and its sampler are two things. Here every sampler of
// the old kind becomes a texture, and all share one sampler state, of which OpenGL makes a pair again.

namespace platform::d3d9 {

inline constexpr std::string_view kDefaultPrefix = "_default_";

// To stand in front of a shader: the old sampler types, tex2D with its kin, and the functions that glslang has wrong,
// unless the shader has its own of that name.
std::string GetOldSyntaxPreamble(std::string_view text);

// For a text without macros and comments. Takes out what only effect files of Direct3D care for (`texture`
// declarations, `sampler_state` blocks, techniques) and the registers of constants, and gives each plain `sampler` the
// type that it is read as. The entry point's `uniform` parameters become globals, and those without a name get one.
// Beside a uniform that has a value of its own, which glslang passes over, stands a constant with it, whose name begins
// with kDefaultPrefix. Lines keep their numbers.
std::string RewriteOldSyntax(std::string_view text, std::string_view entryPoint);

} // namespace platform::d3d9
