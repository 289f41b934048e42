#include "uikit/ui/LayoutManagers.h"

#include "uikit/base/Director.h"
#include "uikit/ui/LabelWidget.h"
#include "uikit/ui/LayoutParameter.h"
#include "uikit/ui/Widget.h"

#include <unordered_map>
#include <unordered_set>

namespace cocos2d::ui {

namespace {

using Align = RelativeLayoutParameter::RelativeAlign;
using Gravity = LinearLayoutParameter::LinearGravity;

// Where a widget goes along one axis of a frame. Low is left or bottom.
enum Side { kBelowLow, kLow, kMiddle, kHigh, kAboveHigh };

struct Sides {
    Side x, y;
};

// Indexed by RelativeAlign.
// clang-format off
constexpr Sides kAlignments[] = {
    {kLow, kHigh},
    {kLow, kHigh},       {kMiddle, kHigh},      {kHigh, kHigh},
    {kLow, kMiddle},     {kMiddle, kMiddle},    {kHigh, kMiddle},
    {kLow, kLow},        {kMiddle, kLow},       {kHigh, kLow},
    {kLow, kAboveHigh},  {kMiddle, kAboveHigh}, {kHigh, kAboveHigh},
    {kBelowLow, kHigh},  {kBelowLow, kMiddle},  {kBelowLow, kLow},
    {kAboveHigh, kHigh}, {kAboveHigh, kMiddle}, {kAboveHigh, kLow},
    {kLow, kBelowLow},   {kMiddle, kBelowLow},  {kHigh, kBelowLow},
};
// clang-format on
static_assert(std::size(kAlignments) == size_t(Align::LOCATION_BELOW_RIGHTALIGN) + 1);

float findLowEdge(Side side, float frameLow, float frameHigh, float length, float lowMargin, float highMargin) {
    if (side == kMiddle) return (frameLow + lowMargin + frameHigh - highMargin - length) / 2;
    if (side == kLow || side == kAboveHigh) return (side == kLow ? frameLow : frameHigh) + lowMargin;
    return (side == kHigh ? frameHigh : frameLow) - highMargin - length;
}

// Moves a picture to a whole pixel, because it would be blurred between two. Texts do this themselves when they are
// drawn.
float sharpen(const Widget &widget, float position) {
    const bool isText = dynamic_cast<const LabelWidget *>(&widget);
    return isText ? position : findPixel(position, Director::getInstance()->getContentScaleFactor());
}

// Returns the space that the widget takes, with its margins.
Rect place(Widget &widget, Sides sides, const Rect &frame) {
    const Margin margin = widget.getLayoutParameter() ? widget.getLayoutParameter()->getMargin() : Margin();
    widget.setPosition(Vec2::ZERO); // the old position may be NaN, and must not affect the new one
    const auto [offset, size] = widget.getFootprint();
    Vec2 corner{findLowEdge(sides.x, frame.getMinX(), frame.getMaxX(), size.width, margin.left, margin.right),
                findLowEdge(sides.y, frame.getMinY(), frame.getMaxY(), size.height, margin.bottom, margin.top)};
    if (sides.x == kMiddle) corner.x = sharpen(widget, corner.x);
    if (sides.y == kMiddle) corner.y = sharpen(widget, corner.y);
    const Rect area(corner, size);
    widget.setPosition(area.origin - offset);
    return Rect::fromEdges(area.getMinX() - margin.left, area.getMinY() - margin.bottom, area.getMaxX() + margin.right,
                           area.getMaxY() + margin.top);
}

Gravity getGravity(const Widget &widget) {
    const auto *parameter = dynamic_cast<LinearLayoutParameter *>(widget.getLayoutParameter());
    return parameter ? parameter->getGravity() : Gravity::NONE;
}

const RelativeLayoutParameter *getRelative(const Widget &widget) {
    return dynamic_cast<RelativeLayoutParameter *>(widget.getLayoutParameter());
}

bool needsNeighbour(const RelativeLayoutParameter *parameter) {
    return parameter && parameter->getAlign() >= Align::LOCATION_ABOVE_LEFTALIGN;
}

} // namespace

void layOutDownwards(std::span<Widget *const> widgets, const Size &size) {
    for (float top = size.height; Widget * widget : widgets) {
        const Gravity gravity = getGravity(*widget);
        const Side across = gravity == Gravity::RIGHT ? kHigh : gravity == Gravity::CENTER_HORIZONTAL ? kMiddle : kLow;
        top = place(*widget, {across, kHigh}, {0, top, size.width, 0}).getMinY();
    }
}

void layOutRightwards(std::span<Widget *const> widgets, const Size &size) {
    for (float left = 0; Widget * widget : widgets) {
        const Gravity gravity = getGravity(*widget);
        const Side across = gravity == Gravity::BOTTOM ? kLow : gravity == Gravity::CENTER_VERTICAL ? kMiddle : kHigh;
        left = place(*widget, {kLow, across}, {left, 0, 0, size.height}).getMaxX();
    }
}

void layOutRelative(std::span<Widget *const> widgets, const Size &size) {
    std::unordered_map<std::string_view, Widget *> byName;
    for (Widget *widget : widgets) {
        const RelativeLayoutParameter *parameter = getRelative(*widget);
        const bool isNamed = parameter && !parameter->getRelativeName().empty();
        const std::string &name = isNamed ? parameter->getRelativeName() : widget->getName();
        if (!name.empty()) byName.try_emplace(name, widget);
    }
    auto findNeighbour = [&](const Widget &widget) -> Widget * {
        const RelativeLayoutParameter *parameter = getRelative(widget);
        const auto found = needsNeighbour(parameter) ? byName.find(parameter->getRelativeToWidgetName()) : byName.end();
        return found == byName.end() ? nullptr : found->second;
    };

    std::unordered_set<Widget *> met;
    std::vector<Widget *> chain; // each one depends on the next
    for (Widget *next : widgets) {
        for (; next && met.insert(next).second; next = findNeighbour(*next)) chain.push_back(next);
        if (std::ranges::count(chain, next)) chain.pop_back(); // it refers back to the chain
        for (; !chain.empty(); chain.pop_back()) {
            Widget &widget = *chain.back();
            const RelativeLayoutParameter *parameter = getRelative(widget);
            const Widget *neighbour = findNeighbour(widget);
            if (parameter && (neighbour || !needsNeighbour(parameter)))
                place(widget, kAlignments[size_t(parameter->getAlign())],
                      neighbour ? neighbour->getFootprint() : Rect(Vec2::ZERO, size));
        }
    }
}

} // namespace cocos2d::ui
