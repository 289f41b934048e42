#pragma once

#include "uikit/scroll/ScrollView.h"

namespace cocos2d::ui {

// A scroll view whose content is a column or a row of items. Every widget that is added to it is an item, until it
// leaves the inner container in whatever way. The list sets the z orders and layout parameters of the items. It lays
// them out once before the next drawing, however many have changed.
//
// Items that are completely visible then keep their position on the screen, unless the list is at its beginning. So
// does an item that the player presses. An item that grows after a tap grows downwards; if it is removed, the next one
// takes its place. If a list at its end loses its first items while others are added below, it stays at its end.
//
// An index that is out of range does nothing.
class ListView : public ScrollView, private Layout::Observer {
public:
    // Scripts use these numbers. A gravity for the other direction is treated as left or top.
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
    // -1 if the widget is not an item.
    ssize_t getIndex(const Widget *item) const;

    using ScrollView::addChild;
    void addChild(Node *child, int localZOrder, int tag) override;

    // --- Positions of the items

    // The distance between two items.
    void setItemsMargin(float margin);
    float getItemsMargin() const { return _itemsMargin; }
    void setGravity(Gravity gravity);
    // The items are side by side only in a horizontal list.
    void setDirection(Direction direction) override;
    void setLayoutType(Type) override {}
    void requestDoLayout() override { _refreshDirty = true; }
    void doLayout() override;

    // --- Selection, by a touch on the item or on a widget inside it. That widget must accept touches

    ssize_t getCurSelectedIndex() const { return _curSelectedIndex; }
    // A drag selects nothing.
    void addEventListenerListView(EventCallback listener) { _selectionListener.swap(listener); }
    void interceptTouchEvent(TouchEventType type, Widget *sender, Touch *touch) override;

protected:
    // Returns false if the index is out of range, or if the widget cannot be added.
    bool insertItem(Widget *item, size_t index);
    bool needsRefresh() const { return _refreshDirty; }
    virtual void onItemRemoved(size_t /*index*/) {}
    // Whether visible items keep their position after a layout. False for a list that positions its content by itself.
    virtual bool anchorsScroll() const { return true; }
    // Called when an item is touched or clicked.
    virtual void selectedItemEvent(EventType event) { reportSelection(event); }
    void reportSelection(EventType event) { reportEvent(_selectionListener, int(event)); }
    Node *createCloneInstance() const override { return create(); }
    void copyProperties(const Node &source) override;
    void copyChildren(const Node &source) override;

    ssize_t _curSelectedIndex = 0;

private:
    struct Place {
        const Widget *item; // null if this is the touched item, and it has been removed
        float start, end;   // distances from the beginning of the content
    };
    using Touched = std::vector<Place>::const_iterator; // end() if no touched item is visible

    void onChildChanged() override { _refreshDirty = true; }
    void onChildLeaving(Node *child) override;
    bool isHorizontal() const { return getDirection() == Direction::HORIZONTAL; }
    void renewLayoutParameter(Widget &item, bool isFirst) const;
    void refreshView();
    float getLength() const { return isHorizontal() ? getContentSize().width : getContentSize().height; }
    // Distance from the beginning of the content to the beginning of the view.
    float getScrolled() const;
    // Limited to the length of the content.
    void setScrolled(float scrolled);
    // The result has no length if the item has been removed.
    Place findNow(const Place &before) const;
    // Call after a layout. The arguments describe the state before it.
    void anchorContent(const std::vector<Place> &before, float scrolled, bool wasAtEnd);
    float findScrolled(const std::vector<Place> &before, Touched touched, float scrolled);

    std::vector<Widget *> _items;     // owned by the inner container
    std::vector<Place> _places;       // from the last layout, without items that have been removed
    const Widget *_touched = nullptr; // item of the last touch, unless dragged; only compare the pointer
    float _pushed = 0;                // growth of the visible content above that item since the touch
    std::optional<float> _home;       // end of the content to which the list goes after the touch
    float _itemsMargin = 0;
    Gravity _gravity = Gravity::CENTER_VERTICAL;
    bool _refreshDirty = false;
    EventCallback _selectionListener;
};

} // namespace cocos2d::ui
