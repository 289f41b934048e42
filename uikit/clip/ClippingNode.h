#pragma once

#include "uikit/clip/ClipCommands.h"
#include "uikit/node/Node.h"

namespace cocos2d {

// Shows its children only where its stencil draws. The stencil is a tree of nodes in this node's space. It is not
// visible itself, and its actions run while this node does. Without a stencil, the children are not clipped.
class ClippingNode : public Node, public TouchClip {
public:
    static ClippingNode *create() { return makeAutoreleased<ClippingNode>(); }
    static ClippingNode *create(Node *stencil);
    ClippingNode();
    ~ClippingNode() override;

    // May be null. Logs an error and does nothing if the stencil is this node or one of its ancestors. If it becomes an
    // ancestor later, it is released when this node enters the scene.
    void setStencil(Node *stencil);
    Node *getStencil() const { return _stencil; }
    // If true, shows the children only where the stencil does not draw.
    void setInverted(bool inverted) { _inverted = inverted; }
    bool isInverted() const { return _inverted; }
    // If below 1, the stencil's pictures only count where their alpha is above this value. Their nodes get another
    // program for this, and keep it. With the default of 1, whole rectangles count.
    void setAlphaThreshold(float threshold) { _alphaThreshold = threshold; }
    float getAlphaThreshold() const { return _alphaThreshold; }

    // If false, nothing is drawn.
    virtual bool hasContent() const { return getChildrenCount() > 0; }

    // Does not look at the pixels of pictures. Where the threshold may have let the children through, they count as
    // visible.
    bool isClipped(const Vec2 &worldPoint) const override;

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
    void applyAlphaTest(Node &node);

    RefPtr<Node> _stencil;
    float _alphaThreshold = 1;
    bool _inverted = false;
    bool _runsStencil = false;
    mutable bool _inStencil = false; // prevents recursion: the stencil may contain this node by now
    // States of this node alone: one for quads, and one for nodes that apply their model-view matrix.
    RefPtr<GLProgramState> _alphaTest, _alphaTestWithMV;
    float _appliedThreshold = 0;
    StencilCommands _commands;
    GroupCommand _stencilGroup;
};

} // namespace cocos2d
