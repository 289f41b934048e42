#pragma once

#include "uikit/hal/RenderStates.h"

#include <functional>
#include <string>

namespace cocos2d::utils {

// Converts OpenGL's constants, which the editors' files contain. Unknown ones give ONE.
hal::BlendFactor toHalBlendFactor(int glFactor);

// Captures nothing, and never calls `afterCaptured`. The engine takes screenshots.
void captureScreen(const std::function<void(bool, const std::string &)> &afterCaptured, const std::string &filename);

} // namespace cocos2d::utils
