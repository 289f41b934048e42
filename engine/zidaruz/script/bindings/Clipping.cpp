/*
 * Exposes two clipping nodes to scripts, one that clips by a stencil node and one that clips by a
 * rectangle. The constexpr tables pair script names with C++ members, and BindClipping hands them
 * to BindClass with Node as the base. Node must be bound by then, which the order of
 * KIVO_UI_BINDINGS ensures.
 */
#include "engine/zidaruz/script/Class.h"
#include "uikit/clip/ClippingNode.h"
#include "uikit/clip/ClippingRectangleNode.h"

namespace kivo::zidaruz {

using namespace cocos2d;

namespace {

// The number of arguments picks the overload of create: none, or one stencil node that could also
// be set later with setStencil.
constexpr Methods<ClippingNode> kClippingNode = {
    Static<"create", Pick<>(&ClippingNode::create), Pick<Node *>(&ClippingNode::create)>,
    Method<"setStencil", &ClippingNode::setStencil>,
    Method<"getStencil", &ClippingNode::getStencil>,
    Method<"setInverted", &ClippingNode::setInverted>,
    Method<"isInverted", &ClippingNode::isInverted>,
    Method<"setAlphaThreshold", &ClippingNode::setAlphaThreshold>,
    Method<"getAlphaThreshold", &ClippingNode::getAlphaThreshold>,
    Method<"hasContent", &ClippingNode::hasContent>,
};

constexpr Methods<ClippingRectangleNode> kClippingRectangleNode = {
    Static<"create", Pick<>(&ClippingRectangleNode::create), Pick<const Rect &>(&ClippingRectangleNode::create)>,
    Method<"setClippingRegion", &ClippingRectangleNode::setClippingRegion>,
    Method<"getClippingRegion", &ClippingRectangleNode::getClippingRegion>,
    Method<"setClippingEnabled", &ClippingRectangleNode::setClippingEnabled>,
    Method<"isClippingEnabled", &ClippingRectangleNode::isClippingEnabled>,
};

} // namespace

void BindClipping() {
    BindClass<ClippingNode, Node>(kCore, "ClippingNode", kClippingNode);
    BindClass<ClippingRectangleNode, Node>(kCore, "ClippingRectangleNode", kClippingRectangleNode);
}

} // namespace kivo::zidaruz
