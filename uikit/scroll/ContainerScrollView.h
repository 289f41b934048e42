#pragma once

#include "uikit/scroll/ScrollView.h"

namespace cocos2d::extension {

// A scroll view for a single node, whose size is that of the content. Scrolls in both directions, and bounces.
class ScrollView : public ui::ScrollView {
public:
    // Without a container, uses an empty node.
    static ScrollView *create(const Size &size = {}, Node *container = nullptr);

    Node *getContainer() const { return _container; }
    // Position of the container's bottom left corner in the view, from (0, 0) to negative values. Limited so that there
    // is no gap.
    void setContentOffset(const Vec2 &offset);
    Vec2 getContentOffset();

    void doLayout() override;

protected:
    Node *createCloneInstance() const override { return makeAutoreleased<ScrollView>(); }
    void copyChildren(const Node &source) override;

private:
    RefPtr<Node> _container;
    Size _containerSize; // as of the last layout
};

} // namespace cocos2d::extension
