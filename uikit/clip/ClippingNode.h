#pragma once

#include "uikit/clip/ClipCommands.h"
#include "uikit/node/Node.h"

namespace cocos2d {

// Shows its children only where its stencil draws. The stencil is a tree of nodes in this node's space that is itself
// not seen; its actions run while this node does. Without one the children are not clipped.
class ClippingNode : public Node, public TouchClip {
public:
    static ClippingNode *create() { return makeAutoreleased<ClippingNode>(); }
    static ClippingNode *create(Node *stencil);
    ClippingNode();
    ~ClippingNode() override;

    // May be null. This node and its ancestors are refused, with a line in the log; a stencil that comes to be one
    // later is let go when this node enters.
    void setStencil(Node *stencil);
    Node *getStencil() const { return _stencil; }
    // Only where the stencil does not draw.
    void setInverted(bool inverted) { _inverted = inverted; }
    bool isInverted() const { return _inverted; }
    // Below 1, only those pixels of the stencil's pictures count that are more opaque than this; for that they get
    // another program, and keep it. At 1, as at first, their whole rectangles count.
    void setAlphaThreshold(float threshold) { _alphaThreshold = threshold; }
    float getAlphaThreshold() const { return _alphaThreshold; }

    // Without it nothing is drawn.
    virtual bool hasContent() const { return getChildrenCount() > 0; }

    // The pixels of pictures are not looked at: where a threshold may have let the children through, they count as
    // seen.
    bool clipsAway(const Vec2 &worldPoint) const override;

    void onEnter() override;
    void onExit() override;
    void cleanup() override;
    using Node::visit;
    void visit(IRenderer *renderer, const Mat4 &parentTransform, uint32_t parentFlags) override;

protected:
    Node *createCloneInstance() const override { return create(); }
    void copyProperties(const Node &source) override;

private:
    bool refuses(const Node *stencil) const;
    void startStencil();
    void stopStencil();
    void visitStencil(IRenderer &renderer, uint32_t flags);
    void applyAlphaThreshold();
    void giveAlphaTest(Node &node);

    RefPtr<Node> _stencil;
    float _alphaThreshold = 1;
    bool _inverted = false;
    bool _runsStencil = false;
    mutable bool _inStencil = false; // a stencil may have come to hold this node since it was set
    // This node's own, for quads and for nodes that apply their model-view matrix.
    RefPtr<GLProgramState> _alphaTest, _alphaTestWithMV;
    float _appliedThreshold = 0;
    StencilCommands _commands;
    GroupCommand _stencilGroup;
};

} // namespace cocos2d
