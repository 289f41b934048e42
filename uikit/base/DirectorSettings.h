#pragma once

#include "uikit/base/Value.h"

namespace cocos2d {

class Director;

// Applies the director's settings from a configuration: frame rate, display of the draw counts, projection ("2d", "3d"
// or "custom") and pixel format of PNG files. Settings without a value stay as they are.
void applySettings(Director &director, const ValueMap &values);

} // namespace cocos2d
