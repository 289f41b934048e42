#include "uikit/scroll/ListView.h"

#include "uikit/ui/LayoutParameter.h"

#include <ranges>
#include <unordered_set>

namespace cocos2d::ui {

namespace {

using LinearGravity = LinearLayoutParameter::LinearGravity;

// By ListView::Gravity.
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

// Until the next layout the children are not in the order of the items.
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

// From the back, where removing all costs nothing.
void ListView::onChildLeaving(Node *child) {
    const auto place = std::ranges::find(_places | std::views::reverse, child, &Place::item);
    if (place != _places.rend()) _places.erase(place.base() - 1);
    const auto found = std::ranges::find(_items | std::views::reverse, child);
    if (found == _items.rend()) return;
    const auto next = _items.erase(found.base() - 1);
    onItemRemoved(size_t(next - _items.begin()));
}

ssize_t ListView::getIndex(const Widget *item) const {
    const auto found = std::ranges::find(_items, item);
    return found == _items.end() ? -1 : found - _items.begin();
}

// --- Their places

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
    if (_refreshDirty) refreshView();
}

// A parameter that others hold too is not the list's to change.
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
    const std::optional<Place> landmark = keepsWhatIsSeen() ? findLandmark() : std::nullopt;
    _places.clear();
    float length = 0;
    for (int index = 0; Widget * item : _items) {
        const Size size = item->getFootprint().size;
        if (index) length += _itemsMargin;
        _places.push_back({item, length});
        length += isHorizontal() ? size.width : size.height;
        renewLayoutParameter(*item, index == 0);
        item->setLocalZOrder(index++);
    }
    _refreshDirty = false; // before the listener hears of the new size, and asks for it
    setInnerContainerSize(isHorizontal() ? Size{length, 0} : Size{0, length});
    _inner->forceDoLayout();
    if (landmark) keepInPlace(*landmark, scrolled);
}

float ListView::getScrolled() const {
    return isHorizontal() ? -_inner->getPositionX() : _inner->getPositionY() - getLowestPosition().y;
}

// The first that begins in the view, so that one which grows does it downwards, else the last above. At the beginning
// there is none, for what comes there is to be seen.
std::optional<ListView::Place> ListView::findLandmark() const {
    const float begin = getScrolled(), length = isHorizontal() ? getContentSize().width : getContentSize().height;
    if (!(begin > kAtEdge)) return {};
    const auto next = std::ranges::lower_bound(_places, begin, {}, &Place::start);
    if (next != _places.end() && next->start < begin + length) return *next;
    return next != _places.begin() ? std::optional(next[-1]) : std::nullopt;
}

void ListView::keepInPlace(const Place &landmark, float scrolled) {
    const auto now = std::ranges::find(_places, landmark.item, &Place::item);
    if (now == _places.end()) return;
    const Vec2 lowest = getLowestPosition();
    const float end = isHorizontal() ? -lowest.x : -lowest.y;
    const float way = std::clamp(scrolled + now->start - landmark.start, 0.f, end) - getScrolled();
    if (std::isfinite(way)) shiftInnerContainer(isHorizontal() ? Vec2{-way, 0} : Vec2{0, way});
}

// --- Selection

// The scroll view comes first: it lets go, and takes the highlight away where the touch is no click.
void ListView::interceptTouchEvent(TouchEventType type, Widget *sender, Touch *touch) {
    ScrollView::interceptTouchEvent(type, sender, touch);
    if (type == TouchEventType::MOVED) return;
    Node *item = sender;
    while (item && item->getParent() != _inner) item = item->getParent();
    const ssize_t index = getIndex(dynamic_cast<Widget *>(item));
    if (index < 0) return;
    _curSelectedIndex = index;
    if (!sender->isHighlighted()) return;
    if (type == TouchEventType::BEGAN) selectedItemEvent(EventType::ON_SELECTED_ITEM_START);
    if (type == TouchEventType::ENDED) selectedItemEvent(EventType::ON_SELECTED_ITEM_END);
}

} // namespace cocos2d::ui
