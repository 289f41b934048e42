#pragma once

#include "uikit/node/Node.h"

namespace cocos2d {

// A node with internal parts, such as a button's title. Parts are like children, but getChildren() does not list them,
// removeAllChildren() keeps them, and clone() does not copy them. They are drawn next to the node itself: after the
// children with a z order below 0, and before the others.
class ProtectedNode : public Node {
public:
    static ProtectedNode *create() { return makeAutoreleased<ProtectedNode>(); }
    ProtectedNode() { _protectedChildren = &_parts; }
    ~ProtectedNode() override;

    void addProtectedChild(Node *child, int localZOrder = 0, int tag = INVALID_TAG);
    void removeProtectedChild(Node *child, bool cleanup = true);
    void removeAllProtectedChildren(bool cleanup = true);
    // In drawing order.
    const NodeList &getProtectedChildren() const;

protected:
    bool isPart(const Node &child) const override { return child._isProtected; }
    Node *createCloneInstance() const override { return create(); }

private:
    NodeList _parts;
};

} // namespace cocos2d
