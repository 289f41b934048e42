/*
 * Manages a second list of children, the parts, with the same attachChild and detachChild that
 * serve normal children, told apart by the protected flag.
 */
#include "uikit/node/ProtectedNode.h"

namespace cocos2d {

ProtectedNode::~ProtectedNode() {
    detachChildren(_parts);
    // Node's destructor runs after _parts is gone, so it must not find a pointer to it.
    _protectedChildren = nullptr;
}

void ProtectedNode::addProtectedChild(Node *child, int localZOrder, int tag) {
    if (!canAddChild(child)) return;
    child->setTag(tag);
    attachChild(child, localZOrder, true);
}

void ProtectedNode::removeProtectedChild(Node *child, bool cleanup) {
    if (child && _parts.contains(child)) detachChild(child, cleanup);
}

void ProtectedNode::removeAllProtectedChildren(bool cleanup) {
    const RefPtr self(this);
    _parts.walk([&](Node *child) { detachChild(child, cleanup); });
}

const NodeList &ProtectedNode::getProtectedChildren() const {
    if (_childrenUnsorted) sortAllChildren();
    return _parts;
}

} // namespace cocos2d
