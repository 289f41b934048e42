#pragma once

#include "uikit/scroll/ListView.h"

namespace cocos2d::ui {

// A vertical list without ends: pushed past one, it takes the item at the other, once that is out of sight, and puts it
// there. That item leaves the scene and enters it again, and loses its actions and timers. The list never bounces
// vertically; in the other directions it is a plain one.
class CircleListView : public ListView {
public:
    static CircleListView *create() { return makeAutoreleased<CircleListView>(); }
    static Ref *createInstance() { return create(); }

    bool scrollChildren(float dx, float dy) override;

protected:
    bool hasRoom(float way, float Vec2::*axis) const override;
    bool keepsWhatIsSeen() const override { return false; }
    Node *createCloneInstance() const override { return create(); }

private:
    bool circleScrollVertical(float dy);
    // Where the item lies in the list's own space.
    Rect findItem(const Widget &item) const;
    // To the other end; false when it has to stay.
    bool wrap(Widget &item, bool toEnd);

    int _wrapsLeft = 0; // in this step
};

} // namespace cocos2d::ui
