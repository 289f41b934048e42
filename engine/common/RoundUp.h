#pragma once

// For whole numbers from 0 on.

namespace kivo::common {

// How many steps hold the size.
constexpr auto DivideUp(auto size, auto step) { return (size + step - 1) / step; }

constexpr auto RoundUp(auto size, auto step) { return DivideUp(size, step) * step; }

} // namespace kivo::common
