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

constexpr float kAnswerSeconds = 1; // until what a click asks for is there, perhaps from a server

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
    if (place != _places.rend()) place->item = nullptr;
    while (!_places.empty() && !_places.back().item) _places.pop_back();
    if (child == _inHand) _inHand = nullptr;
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

// However long the frame was, what has changed in it is laid out first.
void ListView::update(float seconds) {
    if (!isPressed() && !_refreshDirty && (_inHandSeconds -= seconds) < 0) _inHand = nullptr;
    ScrollView::update(seconds);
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
    const bool isFollowing = keepsWhatIsSeen() && followsItsEnd();
    const std::optional<Place> landmark = keepsWhatIsSeen() ? findLandmark() : std::nullopt;
    _places.clear();
    float length = 0;
    for (int index = 0; Widget * item : _items) {
        const Size size = item->getFootprint().size;
        if (index) length += _itemsMargin;
        _places.push_back({item, length, isHorizontal() ? size.width : size.height});
        length += _places.back().length;
        renewLayoutParameter(*item, index == 0);
        item->setLocalZOrder(index++);
    }
    _refreshDirty = false; // before the listener hears of the new size, and asks for it
    setInnerContainerSize(isHorizontal() ? Size{length, 0} : Size{0, length});
    _inner->forceDoLayout();
    if (isFollowing) return setScrolled(INFINITY);
    if (!landmark) return;
    const auto now = std::ranges::find(_places, landmark->item, &Place::item);
    if (now == _places.end()) return;
    // One that closes gives up first what is hidden of it.
    const float hidden = scrolled - landmark->start, seen = landmark->length - hidden;
    setScrolled(now->start + std::min(hidden, std::max(now->length - seen, 0.f)));
}

float ListView::getScrolled() const {
    return isHorizontal() ? -_inner->getPositionX() : _inner->getPositionY() - getLowestPosition().y;
}

void ListView::setScrolled(float scrolled) {
    const Vec2 lowest = getLowestPosition();
    const float way = std::clamp(scrolled, 0.f, isHorizontal() ? -lowest.x : -lowest.y) - getScrolled();
    if (std::isfinite(way)) shiftInnerContainer(isHorizontal() ? Vec2{-way, 0} : Vec2{0, way});
}

std::vector<ListView::Place>::const_iterator ListView::findEdge() const {
    return std::ranges::upper_bound(_places, std::max(getScrolled(), 0.f), {}, &Place::start) - 1;
}

// As a full chat does. What only comes below leaves the list where it is, and one that was seen whole and grows is at
// its beginning.
bool ListView::followsItsEnd() const {
    const Vec2 lowest = getLowestPosition();
    const float scrolled = getScrolled();
    if (_places.empty() || _items.back() == _places.back().item) return false;
    if (!(scrolled >= (isHorizontal() ? -lowest.x : -lowest.y) - kAtEdge)) return false;
    if (scrolled <= kAtEdge && _items.size() > _places.size()) return false;
    return std::any_of(_places.begin(), findEdge() + 1, [](const Place &place) { return !place.item; });
}

// What opens does it downwards, so it is the item in hand, else the one at the view's edge, be it partly hidden. When
// that has left, it is what has come for it, or else the next, which is then to be seen whole. At the beginning there
// is none, for what comes there is to be seen.
std::optional<ListView::Place> ListView::findLandmark() const {
    const float begin = getScrolled(), length = isHorizontal() ? getContentSize().width : getContentSize().height;
    if (!(begin > kAtEdge) || _places.empty()) return {};
    const auto edge = findEdge();
    if (const auto held = std::find_if(edge, _places.end(), [&](const Place &place) { return place.item == _inHand; });
        _inHand && held != _places.end() && held->start < begin + length)
        return *held;
    if (edge->item) return *edge;

    const auto isHere = [](const Place &place) { return place.item != nullptr; };
    const auto above = std::find_if(std::reverse_iterator(edge), _places.rend(), isHere);
    const auto gone = above - std::reverse_iterator(edge);
    const ssize_t successor = (above == _places.rend() ? 0 : getIndex(above->item) + 1) + gone;
    const Widget *next = std::find_if(edge, _places.end(), isHere)->item;
    if (successor >= getIndex(next)) return Place{next, begin, 0};
    return Place{_items[size_t(successor)], edge->start, edge->length};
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
    _inHand = _items[size_t(index)];
    _inHandSeconds = kAnswerSeconds;
    if (!sender->isHighlighted()) return;
    if (type == TouchEventType::BEGAN) selectedItemEvent(EventType::ON_SELECTED_ITEM_START);
    if (type == TouchEventType::ENDED) selectedItemEvent(EventType::ON_SELECTED_ITEM_END);
}

} // namespace cocos2d::ui
