#include "uikit/scroll/ContainerScrollView.h"

namespace cocos2d::extension {

ScrollView *ScrollView::create(const Size &size, Node *container) {
    auto *view = makeAutoreleased<ScrollView>();
    view->setDirection(Direction::BOTH);
    view->setBounceEnabled(true);
    view->setContentSize(size);
    if (!container) container = Node::create();
    view->addChild(container);
    if (container->getParent() != view->_inner) return view;
    container->setAnchorPoint(Vec2::ZERO);
    container->setPosition(Vec2::ZERO);
    view->_container = container;
    view->doLayout();
    return view;
}

void ScrollView::copyChildren(const Node &source) {
    for (Node *child : source.getChildren()) {
        Node *copy = child->clone();
        addChild(copy);
        if (child == static_cast<const ScrollView &>(source)._container) _container = copy;
    }
}

// Nodes do not report a new size, so it is checked here.
void ScrollView::doLayout() {
    if (_container && _container->getParent() != _inner) _container = nullptr;
    const Size size = _container ? _container->getBoundingBox().size : _containerSize;
    if (size != _containerSize && std::isfinite(size.width + size.height)) setInnerContainerSize(_containerSize = size);
    ui::ScrollView::doLayout();
}

void ScrollView::setContentOffset(const Vec2 &offset) {
    doLayout();
    jumpToDestination(offset);
}

Vec2 ScrollView::getContentOffset() {
    doLayout();
    return _inner->getPosition();
}

} // namespace cocos2d::extension
