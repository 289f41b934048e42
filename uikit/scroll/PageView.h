#pragma once

#include "uikit/scroll/ListView.h"

namespace cocos2d::ui {

// A row of pages, each with the size of the view. One of them is shown. A drag turns to the nearest page, and a flick
// to the next.
class PageView : public ListView {
public:
    enum class EventType { TURNING };

    static PageView *create() { return makeAutoreleased<PageView>(); }
    PageView();

    void addPage(Widget *page) { pushBackCustomItem(page); }
    // Does nothing if the index is out of range.
    void scrollToPage(ssize_t index);
    // Changes as soon as the view begins to turn. 0 without pages.
    ssize_t getCurPageIndex() const { return _curPageIndex; }
    // Called when the view turns to another page.
    void addEventListener(EventCallback listener) { _turnListener.swap(listener); }

    void endRecordSlidAction() override;
    void doLayout() override;

protected:
    bool anchorsScroll() const override { return false; }
    void onItemRemoved(size_t index) override;
    void selectedItemEvent(ListView::EventType) override {}
    Node *createCloneInstance() const override { return create(); }
    void copyProperties(const Node &source) override;

private:
    Vec2 getPositionOf(ssize_t index) const { return {-float(index) * getContentSize().width, 0}; }

    ssize_t _curPageIndex = 0;
    float _pageWidth = 0; // page width for which the view is positioned; 0 if it must be positioned again
    EventCallback _turnListener;
};

} // namespace cocos2d::ui
