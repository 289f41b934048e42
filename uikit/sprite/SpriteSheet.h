#pragma once

#include "uikit/base/Geometry.h"
#include "uikit/base/Value.h"

#include <optional>

namespace cocos2d {

// The content of a sheet's property list, in pixels. SpriteFrame explains the values.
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

    // Empty if there are no `frames`, or if one of them is broken. Errors are logged with the name `file`.
    static std::optional<SpriteSheet> parse(const ValueMap &list, const std::string &file);

    std::string textureFileName; // may be empty
    std::vector<Frame> frames;
};

} // namespace cocos2d
