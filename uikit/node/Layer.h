#pragma once

#include "uikit/node/Node.h"

namespace cocos2d {

// A node of the window's size. It is placed by its bottom left corner, and scales and turns round its middle.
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
