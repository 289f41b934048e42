#pragma once

namespace cocos2d::ui {

// The space that a layout leaves around a widget, in points.
struct Margin {
    float left = 0;
    float top = 0;
    float right = 0;
    float bottom = 0;

    constexpr bool operator==(const Margin &) const = default;
};

} // namespace cocos2d::ui
