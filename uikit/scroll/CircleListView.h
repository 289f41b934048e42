#pragma once

#include "uikit/scroll/ListView.h"

namespace cocos2d::ui {

// A vertical list without ends. If it is pushed past one end, the item at the other end moves there, as soon as it is
// out of sight. That item leaves the scene and enters it again, and so loses its actions and timers. The list never
// bounces vertically. With any other direction, it is a plain list.
class CircleListView : public ListView {
public:
    static CircleListView *create() { return makeAutoreleased<CircleListView>(); }
    static Ref *createInstance() { return create(); }

    bool scrollChildren(float dx, float dy) override;

protected:
    bool canScroll(float offset, float Vec2::*axis) const override;
    bool anchorsScroll() const override { return false; }
    Node *createCloneInstance() const override { return create(); }

private:
    bool circleScrollVertical(float dy);
    // Position of the item in the list's own space.
    Rect findItem(const Widget &item) const;
    // Moves the item to the other end. Returns false if it has to stay.
    bool wrap(Widget &item, bool toEnd);

    int _wrapsLeft = 0; // wraps left in this scroll step
};

} // namespace cocos2d::ui
