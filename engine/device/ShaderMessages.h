#pragma once

#include "engine/fx/ShaderSource.h"

namespace kivo::device {

// Shader compilers call the source "0", as in "0:12(5): error" or "ERROR: 0:12: 'x'". Replaces this by the file name.
// If no message has a position, puts the file name in front.
std::string NameShaderFile(const std::string &messages, const fx::ShaderSource &source);

} // namespace kivo::device
