#pragma once

#include "uikit/base/Geometry.h"

#include <span>

// The ways in which a Layout of the given size positions its widgets. Each widget takes the space of its footprint and
// its margins, even if it is invisible. Nothing is resized.

namespace cocos2d::ui {

class Widget;

// Start at the top left corner, and place one widget after the other.
void layOutDownwards(std::span<Widget *const> widgets, const Size &size);
void layOutRightwards(std::span<Widget *const> widgets, const Size &size);
// A widget keeps its position if it has no RelativeLayoutParameter, or if its neighbor is missing. If widgets refer to
// each other in a circle, one of them keeps its position.
void layOutRelative(std::span<Widget *const> widgets, const Size &size);

} // namespace cocos2d::ui
