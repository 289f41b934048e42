#pragma once

#include "uikit/base/Geometry.h"

#include <span>

// The ways in which a Layout of that size places its widgets. Each takes the room of its footprint and its margins,
// visible or not. Nothing is resized.

namespace cocos2d::ui {

class Widget;

// From the top left corner, one after the other.
void layOutDownwards(std::span<Widget *const> widgets, const Size &size);
void layOutRightwards(std::span<Widget *const> widgets, const Size &size);
// A widget without a RelativeLayoutParameter stays where it is. So does one whose neighbour is missing, and of widgets
// that name each other in a circle, one.
void layOutRelative(std::span<Widget *const> widgets, const Size &size);

} // namespace cocos2d::ui
