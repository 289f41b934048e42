/*
 * Clips a node's children, and the touches on them, to a rectangle: its upright box after the
 * transform limits both the touch test and the scissor commands around the contents.
 */
#include "uikit/clip/ClippingRectangleNode.h"

namespace cocos2d {

bool ClippingRectangleNode::isClipped(const Vec2 &worldPoint) const {
    return _clippingEnabled && !getNodeToWorldTransform().transformRect(_clippingRegion).containsPoint(worldPoint);
}

void ClippingRectangleNode::visit(IRenderer *renderer, const Mat4 &parentTransform, uint32_t parentFlags) {
    if (!isVisible() || !_clippingEnabled) return Node::visit(renderer, parentTransform, parentFlags);
    const uint32_t flags = processParentFlags(parentTransform, parentFlags);
    _commands.begin(*renderer, getGlobalZOrder(), _modelViewTransform.transformRect(_clippingRegion));
    visitContents(renderer, flags);
    _commands.end(*renderer);
}

void ClippingRectangleNode::copyProperties(const Node &source) {
    Node::copyProperties(source);
    // The region is not copied here, because createCloneInstance has already passed it to create.
    _clippingEnabled = static_cast<const ClippingRectangleNode &>(source)._clippingEnabled;
}

} // namespace cocos2d
