#pragma once

#include "uikit/hal/RenderStates.h"

#include <functional>
#include <string>

namespace cocos2d::utils {

// Editors' files hold OpenGL's numbers. What has no counterpart is ONE.
hal::BlendFactor toHalBlendFactor(int glFactor);

// Captures nothing, and never calls back. The engine takes screenshots.
void captureScreen(const std::function<void(bool, const std::string &)> &afterCaptured, const std::string &filename);

} // namespace cocos2d::utils
