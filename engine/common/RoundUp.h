#pragma once

// Only for non-negative integers.

namespace kivo::common {

// Returns the number of steps that are needed to cover `size`.
constexpr auto DivideUp(auto size, auto step) { return (size + step - 1) / step; }

constexpr auto RoundUp(auto size, auto step) { return DivideUp(size, step) * step; }

} // namespace kivo::common
