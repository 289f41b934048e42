#include "uikit/scroll/ListView.h"

#include "uikit/ui/LayoutParameter.h"

#include <ranges>
#include <unordered_set>

namespace cocos2d::ui {

namespace {

using LinearGravity = LinearLayoutParameter::LinearGravity;

// Indexed by ListView::Gravity.
constexpr LinearGravity kGravities[] = {LinearGravity::LEFT, LinearGravity::RIGHT,  LinearGravity::CENTER_HORIZONTAL,
                                        LinearGravity::TOP,  LinearGravity::BOTTOM, LinearGravity::CENTER_VERTICAL};

} // namespace

ListView::ListView() {
    _inner->setLayoutType(Type::VERTICAL);
    _inner->setObserver(this);
}

ListView::~ListView() { _inner->setObserver(nullptr); }

void ListView::copyProperties(const Node &source) {
    ScrollView::copyProperties(source);
    const auto &list = static_cast<const ListView &>(source);
    _itemsMargin = list._itemsMargin;
    _gravity = list._gravity;
    _selectionListener = list._selectionListener;
}

// Copies the items first, because the children may not be in their order until the next layout.
void ListView::copyChildren(const Node &source) {
    const std::vector<Widget *> &items = static_cast<const ListView &>(source)._items;
    for (const Widget *item : items) insertItem(item->clone(), _items.size());
    if (source.getChildrenCount() == items.size()) return;
    const std::unordered_set<const Node *> copied(items.begin(), items.end());
    for (const Node *child : source.getChildren())
        if (!copied.contains(child)) _inner->addChild(child->clone());
}

// --- Items

bool ListView::insertItem(Widget *item, size_t index) {
    if (!item || index > _items.size()) return false;
    const bool wasFree = !item->getParent();
    _inner->addChild(item);
    if (!wasFree || item->getParent() != _inner) return false;
    _items.insert(_items.begin() + ptrdiff_t(index), item);
    return true;
}

void ListView::addChild(Node *child, int localZOrder, int tag) {
    const bool wasFree = child && !child->getParent();
    ScrollView::addChild(child, localZOrder, tag);
    if (auto *item = dynamic_cast<Widget *>(child); item && wasFree && item->getParent() == _inner)
        _items.push_back(item);
}

// Searches from the back, so that removing all items is fast.
void ListView::onChildLeaving(Node *child) {
    const auto place = std::ranges::find(_places | std::views::reverse, child, &Place::item);
    if (place != _places.rend() && child == _touched) place->item = nullptr;
    if (place != _places.rend() && child != _touched) _places.erase(place.base() - 1);
    if (child == _touched) _touched = nullptr;
    const auto found = std::ranges::find(_items | std::views::reverse, child);
    if (found == _items.rend()) return;
    const auto next = _items.erase(found.base() - 1);
    onItemRemoved(size_t(next - _items.begin()));
}

ssize_t ListView::getIndex(const Widget *item) const {
    const auto found = std::ranges::find(_items, item);
    return found == _items.end() ? -1 : found - _items.begin();
}

// --- Positions of the items

void ListView::setItemsMargin(float margin) {
    _itemsMargin = margin;
    requestDoLayout();
}

void ListView::setGravity(Gravity gravity) {
    _gravity = gravity;
    requestDoLayout();
}

void ListView::setDirection(Direction direction) {
    ScrollView::setDirection(direction);
    _inner->setLayoutType(isHorizontal() ? Type::HORIZONTAL : Type::VERTICAL);
    requestDoLayout();
}

void ListView::doLayout() {
    const std::optional<float> home = isPressed() ? std::nullopt : std::exchange(_home, {});
    if (home && !wasDragged()) setScrolled(*home);
    if (_refreshDirty) refreshView();
}

// Replaces a parameter that is also used elsewhere, because the list must not change it.
void ListView::renewLayoutParameter(Widget &item, bool isFirst) const {
    auto *parameter = dynamic_cast<LinearLayoutParameter *>(item.getLayoutParameter());
    if (!parameter || parameter->getReferenceCount() > 1) {
        const RefPtr own = makeRef<LinearLayoutParameter>();
        item.setLayoutParameter(parameter = own);
    }
    const float margin = isFirst ? 0 : _itemsMargin;
    parameter->setMargin(isHorizontal() ? Margin{.left = margin} : Margin{.top = margin});
    parameter->setGravity(kGravities[size_t(_gravity)]);
}

void ListView::refreshView() {
    const RefPtr self(this);
    const float scrolled = getScrolled();
    const bool wasAtEnd = isHorizontal() ? !canScroll(-1, &Vec2::x) : !canScroll(1, &Vec2::y);
    const std::vector<Place> before = std::exchange(_places, {});
    float length = 0;
    for (int index = 0; Widget * item : _items) {
        const Size size = item->getFootprint().size;
        const float start = length + (index ? _itemsMargin : 0);
        length = start + (isHorizontal() ? size.width : size.height);
        _places.push_back({item, start, length});
        renewLayoutParameter(*item, index == 0);
        item->setLocalZOrder(index++);
    }
    _refreshDirty = false; // before a listener is called, which may ask for the new size
    setInnerContainerSize(isHorizontal() ? Size{length, 0} : Size{0, length});
    _inner->forceDoLayout();
    if (anchorsScroll() && !before.empty()) anchorContent(before, scrolled, wasAtEnd);
}

float ListView::getScrolled() const {
    return isHorizontal() ? -_inner->getPositionX() : _inner->getPositionY() - getLowestPosition().y;
}

void ListView::setScrolled(float scrolled) {
    const Vec2 lowest = getLowestPosition();
    const float distance = std::clamp(scrolled, 0.f, isHorizontal() ? -lowest.x : -lowest.y) - getScrolled();
    if (std::isfinite(distance)) shiftInnerContainer(isHorizontal() ? Vec2{-distance, 0} : Vec2{0, distance});
}

ListView::Place ListView::findNow(const Place &before) const {
    const auto now = std::ranges::find(_places, before.item, &Place::item);
    return now == _places.end() ? Place{nullptr, before.start, before.start} : *now;
}

// If the list was at its beginning, new items there are shown. The same applies to the end of a full chat, which loses
// some of its first items, but not all. A pressed item stays under the finger, and the list goes to that end only after
// the release.
void ListView::anchorContent(const std::vector<Place> &before, float scrolled, bool wasAtEnd) {
    const auto touched = std::ranges::find(before, _touched, &Place::item);
    const bool isSeen = touched != before.end() && touched->end > scrolled && touched->start < scrolled + getLength();
    if (!isSeen) _touched = nullptr;

    std::optional<float> home;
    if (wasAtEnd && before.front().item && before.front().start > 0) home = INFINITY;
    if (scrolled <= kAtEdge) home = 0;
    if (_touched && isPressed()) {
        if (home) _home = home;
        setScrolled(scrolled + findNow(*touched).start - touched->start);
    } else {
        if (home == 0 && isMoving()) home = scrolled; // it may be moving away from the beginning
        setScrolled(home ? *home : findScrolled(before, isSeen ? touched : before.end(), scrolled));
    }
}

// The first item that is completely visible keeps its position, or the touched item if it is before that one. If there
// is none, or if the touched item has been removed, the last item above keeps its position.
float ListView::findScrolled(const std::vector<Place> &before, Touched touched, float scrolled) {
    auto landmark = std::min(touched, std::ranges::lower_bound(before, scrolled, {}, &Place::start));
    const bool isSeen = landmark != before.end() && landmark->start < scrolled + getLength();
    const bool hasLeft = touched != before.end() && !touched->item;
    if ((!isSeen || hasLeft) && landmark != before.begin()) --landmark;
    const float distance = findNow(*landmark).start - landmark->start;
    if (touched == before.end()) return scrolled + distance;

    // Content that appears above the touched item pushes it down. When that content disappears, the item moves up
    // again, but never higher than where it was touched. If the item shrinks or is removed, the content there is shown
    // from its top.
    const Place now = findNow(*touched);
    const bool isLower = now.end - now.start < touched->end - touched->start;
    const float held = std::min(_pushed, 0.f);
    if (now.item) _pushed += now.start - touched->start - distance;
    return (isLower ? std::min(scrolled, touched->start) : scrolled) + distance + std::min(_pushed, 0.f) - held;
}

// --- Selection

// Calls the scroll view first, because it may release the touch, and removes the highlight if the touch is not a click.
void ListView::interceptTouchEvent(TouchEventType type, Widget *sender, Touch *touch) {
    ScrollView::interceptTouchEvent(type, sender, touch);
    if (type == TouchEventType::BEGAN || !sender->isHighlighted()) _touched = nullptr;
    if (type == TouchEventType::MOVED) return;
    Node *item = sender;
    while (item && item->getParent() != _inner) item = item->getParent();
    const ssize_t index = getIndex(dynamic_cast<Widget *>(item));
    if (index < 0) return;
    _curSelectedIndex = index;
    if (!sender->isHighlighted()) return;
    _touched = _items[size_t(index)];
    _pushed = 0;
    if (type == TouchEventType::BEGAN) selectedItemEvent(EventType::ON_SELECTED_ITEM_START);
    if (type == TouchEventType::ENDED) selectedItemEvent(EventType::ON_SELECTED_ITEM_END);
}

} // namespace cocos2d::ui
