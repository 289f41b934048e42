#include "uikit/scroll/PageView.h"

namespace cocos2d::ui {

namespace {

constexpr float kTurnSeconds = 0.25f;
constexpr float kFlickSpeed = 300;      // points per second
constexpr float kMinFlickDistance = 20; // points; a quick tap that slips is not a flick

} // namespace

PageView::PageView() {
    ListView::setDirection(Direction::HORIZONTAL);
    setBounceEnabled(true);
}

void PageView::copyProperties(const Node &source) {
    ListView::copyProperties(source);
    _turnListener = static_cast<const PageView &>(source)._turnListener;
}

// The current page stays visible if the view's size changes, and if pages before it are removed.
void PageView::doLayout() {
    if (!needsRefresh()) return;
    const Size size = getContentSize();
    const bool hasMoved = std::exchange(_pageWidth, size.width) != size.width;
    for (Widget *page : getItems()) {
        page->setContentSize(size);
        page->ignoreContentAdaptWithSize(false);
    }
    ListView::doLayout();
    if (hasMoved) jumpToDestination(getPositionOf(_curPageIndex));
}

void PageView::onItemRemoved(size_t index) {
    if (ssize_t(index) > _curPageIndex) return;
    if (_curPageIndex > 0 && (ssize_t(index) < _curPageIndex || index == getItems().size())) --_curPageIndex;
    _pageWidth = 0;
}

void PageView::scrollToPage(ssize_t index) {
    if (!getItem(index)) return;
    doLayout();
    scrollToDestination(getPositionOf(index), kTurnSeconds, true);
    if (std::exchange(_curPageIndex, index) != index) reportEvent(_turnListener, int(EventType::TURNING));
}

// A drag that goes further up or down than sideways is for a list on the page, and does not turn the page.
void PageView::endRecordSlidAction() {
    const Vec2 dragged = getDragged();
    const bool isAside = std::abs(dragged.x) >= std::abs(dragged.y);
    const float position = ((isAside ? 0 : dragged.x) - _inner->getPositionX()) / getContentSize().width; // in pages
    const float speed = getReleaseVelocity().x;
    const bool isFlick = isAside && std::abs(speed) > kFlickSpeed && std::abs(dragged.x) > kMinFlickDistance;
    const float page = !isFlick ? std::round(position) : speed < 0 ? std::ceil(position) : std::floor(position);
    scrollToPage(page > 0 ? ssize_t(std::min(page, float(getItems().size()) - 1)) : 0);
}

} // namespace cocos2d::ui
