#pragma once

#include "uikit/node/Node.h"

namespace cocos2d {

// A node with the size of the window. Its position is that of its bottom left corner, but it scales and rotates around
// its center.
class Layer : public Node {
public:
    static Layer *create() { return makeAutoreleased<Layer>(); }
    Layer();

protected:
    Node *createCloneInstance() const override { return create(); }
};

// Gives a node the size and the anchor of a layer.
void coverWindow(Node &node);

} // namespace cocos2d
