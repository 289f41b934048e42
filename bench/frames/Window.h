#pragma once

namespace kivo::bench {

constexpr int kWidth = 800, kHeight = 600;

} // namespace kivo::bench
