#pragma once

#include "uikit/node/Node.h"

namespace cocos2d {

// A node with parts of its own, such as a button's title. They are children in all but name: getChildren does not
// list them, removeAllChildren leaves them, and `clone` does not copy them. They are drawn next to the node itself:
// after the ordinary children below zero, before the others.
class ProtectedNode : public Node {
public:
    static ProtectedNode *create() { return makeAutoreleased<ProtectedNode>(); }
    ProtectedNode() { _protectedChildren = &_parts; }
    ~ProtectedNode() override;

    void addProtectedChild(Node *child, int localZOrder = 0, int tag = INVALID_TAG);
    void removeProtectedChild(Node *child, bool cleanup = true);
    void removeAllProtectedChildren(bool cleanup = true);
    // In the order of drawing.
    const NodeList &getProtectedChildren() const;

protected:
    bool isPart(const Node &child) const override { return child._isProtected; }
    Node *createCloneInstance() const override { return create(); }

private:
    NodeList _parts;
};

} // namespace cocos2d
