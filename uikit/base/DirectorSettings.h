#pragma once

#include "uikit/base/Value.h"

namespace cocos2d {

class Director;

// Of a configuration's values, those that are the director's: "cocos2d.x.fps", "cocos2d.x.display_fps",
// "cocos2d.x.gl.projection" ("2d", "3d" or "custom") and "cocos2d.x.texture.pixel_format_for_png". What is missing
// stays as it is.
void applySettings(Director &director, const ValueMap &values);

} // namespace cocos2d
