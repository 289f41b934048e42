#pragma once

#include <span>
#include <string_view>

namespace kivo::fx {

// Evaluates the condition of an #if after macros have been expanded, with 64-bit arithmetic like the C preprocessor.
// Throws std::invalid_argument if the condition is malformed, nested too deeply, or contains an invalid division.
bool EvaluateCondition(std::span<const std::string_view> tokens);

} // namespace kivo::fx
