#include "engine/zidaruz/script/Class.h"
#include "uikit/scroll/CircleListView.h"
#include "uikit/scroll/ContainerScrollView.h"
#include "uikit/scroll/PageView.h"
#include "uikit/scroll/StepListView.h"

namespace kivo::zidaruz {

using namespace cocos2d;
using namespace cocos2d::ui;

namespace {

// Percentages from the left and from the top.
constexpr int kStay = -1, kStart = 0, kEnd = 100;

ScrollView::Percent ToPlace(int x, int y) {
    return {x == kStay ? std::nullopt : std::optional<float>(x), y == kStay ? std::nullopt : std::optional<float>(y)};
}

template <int x, int y>
void JumpTo(ScrollView &self) {
    self.jumpToPercent(ToPlace(x, y));
}
template <int x, int y>
void ScrollTo(ScrollView &self, float seconds, bool attenuated) {
    self.scrollToPercent(ToPlace(x, y), seconds, attenuated);
}

void JumpDown(ScrollView &self, float percent) { self.jumpToPercent({.y = percent}); }
void JumpAcross(ScrollView &self, float percent) { self.jumpToPercent({.x = percent}); }
void JumpBothWays(ScrollView &self, const Vec2 &percent) { self.jumpToPercent({percent.x, percent.y}); }
void ScrollDown(ScrollView &self, float percent, float seconds, bool attenuated) {
    self.scrollToPercent({.y = percent}, seconds, attenuated);
}
void ScrollAcross(ScrollView &self, float percent, float seconds, bool attenuated) {
    self.scrollToPercent({.x = percent}, seconds, attenuated);
}
void ScrollBothWays(ScrollView &self, const Vec2 &percent, float seconds, bool attenuated) {
    self.scrollToPercent({percent.x, percent.y}, seconds, attenuated);
}

constexpr Methods<ScrollView> kScrollView = {
    Static<"create", &ScrollView::create>,
    Method<"getInnerContainer", &ScrollView::getInnerContainer>,
    Method<"setInnerContainerSize", &ScrollView::setInnerContainerSize>,
    Method<"getInnerContainerSize", &ScrollView::getInnerContainerSize>,
    Method<"setDirection", &ScrollView::setDirection>,
    Method<"getDirection", &ScrollView::getDirection>,
    Method<"setBounceEnabled", &ScrollView::setBounceEnabled>,
    Method<"isBounceEnabled", &ScrollView::isBounceEnabled>,
    Method<"setInertiaScrollEnabled", &ScrollView::setInertiaScrollEnabled>,
    Method<"isInertiaScrollEnabled", &ScrollView::isInertiaScrollEnabled>,
    Method<"setAccelerationRelease", &ScrollView::setAccelerationRelease>,
    Method<"setBounceScale", &ScrollView::setBounceScale>,
    Method<"setAutoScrollSpeedLastAverage",
           [](ScrollView &self, float on) { self.setAutoScrollSpeedLastAverage(on != 0); }>,
    Method<"addEventListener", &ScrollView::addEventListener>,

    Method<"jumpToTop", &JumpTo<kStay, kStart>>,
    Method<"jumpToBottom", &JumpTo<kStay, kEnd>>,
    Method<"jumpToLeft", &JumpTo<kStart, kStay>>,
    Method<"jumpToRight", &JumpTo<kEnd, kStay>>,
    Method<"jumpToTopLeft", &JumpTo<kStart, kStart>>,
    Method<"jumpToTopRight", &JumpTo<kEnd, kStart>>,
    Method<"jumpToBottomLeft", &JumpTo<kStart, kEnd>>,
    Method<"jumpToBottomRight", &JumpTo<kEnd, kEnd>>,
    Method<"jumpToPercentVertical", &JumpDown>,
    Method<"jumpToPercentHorizontal", &JumpAcross>,
    Method<"jumpToPercentBothDirection", &JumpBothWays>,

    Method<"scrollToTop", &ScrollTo<kStay, kStart>>,
    Method<"scrollToBottom", &ScrollTo<kStay, kEnd>>,
    Method<"scrollToLeft", &ScrollTo<kStart, kStay>>,
    Method<"scrollToRight", &ScrollTo<kEnd, kStay>>,
    Method<"scrollToTopLeft", &ScrollTo<kStart, kStart>>,
    Method<"scrollToTopRight", &ScrollTo<kEnd, kStart>>,
    Method<"scrollToBottomLeft", &ScrollTo<kStart, kEnd>>,
    Method<"scrollToBottomRight", &ScrollTo<kEnd, kEnd>>,
    Method<"scrollToPercentVertical", &ScrollDown>,
    Method<"scrollToPercentHorizontal", &ScrollAcross>,
    Method<"scrollToPercentBothDirection", &ScrollBothWays>,
};

constexpr Methods<ListView> kListView = {
    Static<"create", &ListView::create>,
    Method<"pushBackCustomItem", &ListView::pushBackCustomItem>,
    Method<"insertCustomItem", &ListView::insertCustomItem>,
    Method<"removeItem", &ListView::removeItem>,
    Method<"removeLastItem", &ListView::removeLastItem>,
    Method<"removeAllItems", &ListView::removeAllItems>,
    Method<"removeAllChildrenWithCleanup", &ListView::removeAllChildren>,
    Method<"getIndex", [](ListView &self, Widget *item) { return self.getIndex(item); }>,
    Method<"getItem", &ListView::getItem>,
    Method<"getItems", &ListView::getItems>,
    Method<"setItemsMargin", &ListView::setItemsMargin>,
    Method<"getItemsMargin", &ListView::getItemsMargin>,
    Method<"setGravity", &ListView::setGravity>,
    Method<"getCurSelectedIndex", &ListView::getCurSelectedIndex>,
    Method<"addEventListenerListView", &ListView::addEventListenerListView>,
};

constexpr Methods<CircleListView> kCircleListView = {
    Static<"create", &CircleListView::create>,
    Static<"createInstance", &CircleListView::createInstance>,
};

constexpr Methods<StepListView> kStepListView = {
    Static<"create", &StepListView::create>,
    Static<"createInstance", &StepListView::createInstance>,
    Method<"SetPointer", &StepListView::SetPointer>,
    Method<"SetAutoScrollTime", &StepListView::SetAutoScrollTime>,
    Method<"SetAttenuated", &StepListView::SetAttenuated>,
    Method<"InitialForStep", &StepListView::InitialForStep>,
    Method<"SetSelectedItemIdx", &StepListView::SetSelectedItemIdx>,
    Method<"endRecordSlidAction", &StepListView::endRecordSlidAction>,
    Method<"addChild", Pick<Node *, int, const std::string &>(&Node::addChild)>,
    Method<"pushBackCustomItem", &StepListView::pushBackCustomItem>,
    Method<"insertCustomItem", &StepListView::insertCustomItem>,
};

// In scripts, a PageView is not a ListView: they cannot set its direction or margins.
constexpr Methods<PageView> kPageView = {
    Static<"create", &PageView::create>,
    Method<"addPage", &PageView::addPage>,
    Method<"getPage", &PageView::getItem>,
    Method<"getPages", &PageView::getItems>,
    Method<"scrollToPage", &PageView::scrollToPage>,
    Method<"getCurPageIndex", &PageView::getCurPageIndex>,
    Method<"addEventListener", &PageView::addEventListener>,
};

using ContainerView = extension::ScrollView;
constexpr Methods<ContainerView> kContainerView = {
    Static<"create", [] { return ContainerView::create(); },
           [](const Size &size) { return ContainerView::create(size); }, &ContainerView::create>,
    Method<"getContainer", &ContainerView::getContainer>,
    Method<"setContentOffset", &ContainerView::setContentOffset>,
    Method<"getContentOffset", &ContainerView::getContentOffset>,
};

} // namespace

void BindScrollViews() {
    BindClass<ScrollView, Layout>(kWidgets, "ScrollView", kScrollView);
    BindEnum<ScrollView::Direction>();
    BindEnum<ScrollView::EventType>();
    BindClass<ListView, ScrollView>(kWidgets, "ListView", kListView);
    BindEnum<ListView::Gravity>();
    BindEnum<ListView::EventType>();
    BindClass<CircleListView, ListView>(kWidgets, "CircleListView", kCircleListView);
    BindClass<StepListView, ListView>(kWidgets, "StepListView", kStepListView);
    BindClass<PageView, Layout>(kWidgets, "PageView", kPageView);
    BindEnum<PageView::EventType>();
    BindClass<ContainerView, ScrollView>(kExtensions, "ScrollView", kContainerView);
}

} // namespace kivo::zidaruz
