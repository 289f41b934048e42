#pragma once

#include "uikit/scroll/ScrollView.h"

namespace cocos2d::ui {

// A scroll view whose content is its items, one below the other or side by side. Each widget that is added to it is an
// item, until it leaves the inner container in whatever way. The list gives the items their z orders and layout
// parameters, and lays them out once before the next drawing, however many have changed. What the player sees whole
// then stays where it is, unless that is the beginning, and so does what he presses. A tapped item opens downwards, or
// leaves its place to the next. At its end a list that loses its first items as others come below stays there.
//
// An index that is out of range does nothing.
class ListView : public ScrollView, private Layout::Observer {
public:
    // Scripts know these numbers. A gravity that is meant for the other direction is left, or top.
    enum class Gravity { LEFT, RIGHT, CENTER_HORIZONTAL, TOP, BOTTOM, CENTER_VERTICAL };
    enum class EventType { ON_SELECTED_ITEM_START /* touched */, ON_SELECTED_ITEM_END /* selected */ };

    static ListView *create() { return makeAutoreleased<ListView>(); }
    ListView();
    ~ListView() override;

    // --- Items

    void pushBackCustomItem(Widget *item) { insertItem(item, _items.size()); }
    virtual void insertCustomItem(Widget *item, ssize_t index) { insertItem(item, size_t(index)); }
    void removeItem(ssize_t index) { removeChild(getItem(index)); }
    void removeLastItem() { removeItem(std::ssize(_items) - 1); }
    void removeAllItems() { removeAllChildren(); }
    Widget *getItem(ssize_t index) const { return size_t(index) < _items.size() ? _items[size_t(index)] : nullptr; }
    const std::vector<Widget *> &getItems() const { return _items; }
    // -1 for a widget that is none.
    ssize_t getIndex(const Widget *item) const;

    using ScrollView::addChild;
    void addChild(Node *child, int localZOrder, int tag) override;

    // --- Their places

    // Between two of them.
    void setItemsMargin(float margin);
    float getItemsMargin() const { return _itemsMargin; }
    void setGravity(Gravity gravity);
    // The items lie side by side only in a horizontal list.
    void setDirection(Direction direction) override;
    void setLayoutType(Type) override {}
    void requestDoLayout() override { _refreshDirty = true; }
    void doLayout() override;

    // --- Selection, by a touch on a widget that takes touches: the item, or one within it

    ssize_t getCurSelectedIndex() const { return _curSelectedIndex; }
    // A drag selects nothing.
    void addEventListenerListView(EventCallback listener) { _selectionListener.swap(listener); }
    void interceptTouchEvent(TouchEventType type, Widget *sender, Touch *touch) override;

protected:
    // False when the index is out of range, or the widget cannot be added.
    bool insertItem(Widget *item, size_t index);
    bool needsRefresh() const { return _refreshDirty; }
    virtual void onItemRemoved(size_t /*index*/) {}
    // A list that places its content by itself does not.
    virtual bool keepsWhatIsSeen() const { return true; }
    // An item is touched, or clicked.
    virtual void selectedItemEvent(EventType event) { reportSelection(event); }
    void reportSelection(EventType event) { reportEvent(_selectionListener, int(event)); }
    Node *createCloneInstance() const override { return create(); }
    void copyProperties(const Node &source) override;
    void copyChildren(const Node &source) override;

    ssize_t _curSelectedIndex = 0;

private:
    struct Place {
        const Widget *item; // null: the touched one, which has left since
        float start, end;   // from the beginning of the content
    };
    using Touched = std::vector<Place>::const_iterator; // the end: none that is in sight

    void onChildChanged() override { _refreshDirty = true; }
    void onChildLeaving(Node *child) override;
    bool isHorizontal() const { return getDirection() == Direction::HORIZONTAL; }
    void renewLayoutParameter(Widget &item, bool isFirst) const;
    void refreshView();
    float getLength() const { return isHorizontal() ? getContentSize().width : getContentSize().height; }
    // From the beginning of the content to that of the view.
    float getScrolled() const;
    // As far as there is content.
    void setScrolled(float scrolled);
    // Of no length where its item has left.
    Place findNow(const Place &before) const;
    // After a layout, all that they are told is as of before it.
    void keepInPlace(const std::vector<Place> &before, float scrolled, bool wasAtEnd);
    float findScrolled(const std::vector<Place> &before, Touched touched, float scrolled);

    std::vector<Widget *> _items;     // the inner container holds them
    std::vector<Place> _places;       // as of the last layout, without those that have left
    const Widget *_touched = nullptr; // last, and not dragged; to be compared alone
    float _pushed = 0;                // by how much what is seen above it has grown since it was touched
    std::optional<float> _home;       // where the list goes when it is let go: an end of the content
    float _itemsMargin = 0;
    Gravity _gravity = Gravity::CENTER_VERTICAL;
    bool _refreshDirty = false;
    EventCallback _selectionListener;
};

} // namespace cocos2d::ui
