#pragma once

#include "uikit/clip/ClipCommands.h"
#include "uikit/node/Node.h"

namespace cocos2d {

// Clips its children to a rectangle in its own space. If the node is rotated, clips to the upright box around the
// rectangle. Cheaper than a stencil, and can be nested without limit.
class ClippingRectangleNode : public Node, public TouchClip {
public:
    static ClippingRectangleNode *create() { return create(Rect::ZERO); }
    static ClippingRectangleNode *create(const Rect &region) { return makeAutoreleased<ClippingRectangleNode>(region); }
    explicit ClippingRectangleNode(const Rect &region) : _clippingRegion(region) {}

    void setClippingRegion(const Rect &region) { _clippingRegion = region; }
    const Rect &getClippingRegion() const { return _clippingRegion; }
    void setClippingEnabled(bool enabled) { _clippingEnabled = enabled; }
    bool isClippingEnabled() const { return _clippingEnabled; }

    bool isClipped(const Vec2 &worldPoint) const override;
    using Node::visit;
    void visit(IRenderer *renderer, const Mat4 &parentTransform, uint32_t parentFlags) override;

protected:
    Node *createCloneInstance() const override { return create(_clippingRegion); }
    void copyProperties(const Node &source) override;

private:
    Rect _clippingRegion;
    bool _clippingEnabled = true;
    ScissorCommands _commands;
};

} // namespace cocos2d
