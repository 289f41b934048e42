#pragma once

#include "uikit/base/Geometry.h"
#include "uikit/base/Value.h"

#include <optional>

namespace cocos2d {

// What a sheet's property list says, in pixels; SpriteFrame tells what the numbers mean.
//
//   frames      name -> frame "{{x,y},{w,h}}", and optionally rotated, offset "{x,y}", sourceSize "{w,h}"
//   metadata    textureFileName
struct SpriteSheet {
    struct Frame {
        std::string name;
        Rect rect;
        bool rotated = false;
        Vec2 offset;
        Size sourceSize;
    };

    // Nothing when there are no `frames`, or one of them is broken. The log names what is wrong in `file`.
    static std::optional<SpriteSheet> parse(const ValueMap &list, const std::string &file);

    std::string textureFileName; // may be empty
    std::vector<Frame> frames;
};

} // namespace cocos2d
