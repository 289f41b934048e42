#pragma once

#include "engine/fx/ShaderSource.h"

namespace kivo::device {

// A compiler's messages call the text that it was given 0: "0:12(5): error", "ERROR: 0:12: 'x'". Here they name its
// file; those without a place stand behind it.
std::string NameShaderFile(const std::string &messages, const fx::ShaderSource &source);

} // namespace kivo::device
