#pragma once

#include "uikit/scroll/ListView.h"

namespace cocos2d::ui {

// A row of pages, each of the view's size, of which one is shown. A drag turns to the nearest, a flick to the next.
class PageView : public ListView {
public:
    enum class EventType { TURNING };

    static PageView *create() { return makeAutoreleased<PageView>(); }
    PageView();

    void addPage(Widget *page) { pushBackCustomItem(page); }
    // An index that is out of range does nothing.
    void scrollToPage(ssize_t index);
    // From the moment at which it begins to turn there; 0 without pages.
    ssize_t getCurPageIndex() const { return _curPageIndex; }
    // Hears that it turns to another page.
    void addEventListener(EventCallback listener) { _turnListener.swap(listener); }

    void endRecordSlidAction() override;
    void doLayout() override;

protected:
    bool keepsWhatIsSeen() const override { return false; }
    void onItemRemoved(size_t index) override;
    void selectedItemEvent(ListView::EventType) override {}
    Node *createCloneInstance() const override { return create(); }
    void copyProperties(const Node &source) override;

private:
    Vec2 getPositionOf(ssize_t index) const { return {-float(index) * getContentSize().width, 0}; }

    ssize_t _curPageIndex = 0;
    float _pageWidth = 0; // with which the view has gone to its page; 0: it has to go there again
    EventCallback _turnListener;
};

} // namespace cocos2d::ui
