#pragma once

#include <string_view>

namespace kivo::render {

// Whoever asks for a technique of the effect from here on has its files read again. Those who hold one keep it as it
// is. Main thread.
void ForgetEffect(std::string_view path);

} // namespace kivo::render
