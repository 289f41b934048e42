#pragma once

namespace cocos2d::ui {

// The room that a layout leaves round a widget, in points.
struct Margin {
    float left = 0;
    float top = 0;
    float right = 0;
    float bottom = 0;

    constexpr bool operator==(const Margin &) const = default;
};

} // namespace cocos2d::ui
