#pragma once

#include <span>
#include <string_view>

namespace kivo::fx {

// The value of an #if's condition whose macros are expanded, in the 64-bit arithmetic of the C preprocessor. Throws
// std::invalid_argument for what is ill formed, nested too deep, or divides where no result exists.
bool EvaluateCondition(std::span<const std::string_view> tokens);

} // namespace kivo::fx
