#pragma once

#include "platform/Window.h"

#include <cstdint>
#include <vector>

namespace platform {

struct ScreenPicture {
    Size size;
    std::vector<uint32_t> pixels; // 0x00RRGGBB, the top row first
};

// What the screen shows where the first window of that process lies, as far as that is on the screen. Empty without a
// display or such a window.
ScreenPicture CopyWindowOfProcess(int process);

} // namespace platform
