#include "uikit/scroll/CircleListView.h"

namespace cocos2d::ui {

namespace {

// Lists of real items need ten at most. Without a limit, items that have no height would wrap forever.
constexpr int kMaxWrapsPerStep = 32;

} // namespace

bool CircleListView::canScroll(float offset, float Vec2::*axis) const {
    const bool isEndless = getDirection() == Direction::VERTICAL && getLowestPosition().y < 0;
    return isEndless || ListView::canScroll(offset, axis);
}

bool CircleListView::scrollChildren(float dx, float dy) {
    if (getDirection() != Direction::VERTICAL) return ListView::scrollChildren(dx, dy);
    const RefPtr self(this);
    _wrapsLeft = kMaxWrapsPerStep;
    reportScroll(ScrollView::EventType::SCROLLING);
    return circleScrollVertical(std::isfinite(dy) ? dy : 0);
}

bool CircleListView::circleScrollVertical(float dy) {
    const float viewTop = getContentSize().height;
    const int wrapsBefore = _wrapsLeft;
    float offset = dy;
    bool isFree = true;

    if (const float bottom = _inner->getPositionY(); bottom + dy >= 0) {
        Widget *first = getItem(0);
        if (!first || !(findItem(*first).getMinY() >= viewTop) || !wrap(*first, true)) {
            offset = -bottom;
            isFree = false;
            reportScroll(ScrollView::EventType::SCROLL_TO_BOTTOM);
        }
    }
    if (const float top = _inner->getPositionY() + _inner->getContentSize().height; top + dy <= viewTop) {
        Widget *last = getItem(std::ssize(getItems()) - 1);
        if (!last || !(findItem(*last).getMaxY() < 0) || !wrap(*last, false)) {
            offset = viewTop - top;
            isFree = false;
            reportScroll(ScrollView::EventType::SCROLL_TO_TOP);
        }
    }
    const float wanted = _inner->getPositionY() + offset;
    const bool hasWrapped = isFree && _wrapsLeft < wrapsBefore;
    // If the step is longer than the item, the rest of it wraps the next item.
    const float reached = hasWrapped ? std::clamp(wanted, getLowestPosition().y, 0.f) : wanted;
    _inner->setPositionY(reached);
    return hasWrapped && reached != wanted ? circleScrollVertical(wanted - reached) : isFree;
}

Rect CircleListView::findItem(const Widget &item) const {
    const Rect area = item.getFootprint();
    return {area.origin + _inner->getPosition(), area.size};
}

bool CircleListView::wrap(Widget &item, bool toEnd) {
    if (_wrapsLeft == 0) return false;
    --_wrapsLeft;
    const RefPtr held(&item);
    const float room = item.getFootprint().size.height + getItemsMargin();
    removeChild(&item);
    insertItem(&item, toEnd ? getItems().size() : 0);
    shiftInnerContainer({0, toEnd ? -room : room});
    forceDoLayout();
    return true;
}

} // namespace cocos2d::ui
