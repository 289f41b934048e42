#pragma once

#include "platform/Window.h"

#include <cstdint>
#include <vector>

namespace platform {

struct ScreenPicture {
    Size size;
    std::vector<uint32_t> pixels; // 0x00RRGGBB, the top row first
};

// Copies the part of the screen where the topmost window of the process is, including whatever covers it. Empty if
// there is no display or no such window.
ScreenPicture CopyWindowOfProcess(int process);

} // namespace platform
