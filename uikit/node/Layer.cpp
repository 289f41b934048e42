#include "uikit/node/Layer.h"

#include "uikit/base/Director.h"

namespace cocos2d {

Layer::Layer() { coverWindow(*this); }

void coverWindow(Node &node) {
    node.ignoreAnchorPointForPosition(true);
    node.setAnchorPoint(Vec2::ANCHOR_MIDDLE);
    node.setContentSize(Director::getInstance()->getWinSize());
}

} // namespace cocos2d
