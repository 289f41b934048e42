#pragma once

#include "uikit/scroll/ScrollView.h"

namespace cocos2d::extension {

// A scroll view for any one node, whose size is that of the content. It scrolls both ways, and bounces.
class ScrollView : public ui::ScrollView {
public:
    // Without a container it has an empty node.
    static ScrollView *create(const Size &size = {}, Node *container = nullptr);

    Node *getContainer() const { return _container; }
    // Where the container's bottom left corner lies in the view: from (0, 0) into the negative. It leaves no gap.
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
