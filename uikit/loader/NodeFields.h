#pragma once

#include <string_view>

// The meaning of a layout's fields for each class of nodes. Reading and timelines use the same table.

namespace cocos2d {

class Node;
namespace schema {
struct Node;
}

// Sets the fields that the source has and the node's class supports. Skips numbers that are not finite, and unknown
// choices.
void readFields(const schema::Node &source, Node &node);
// Sets the fields that need the children.
void readLastFields(const schema::Node &source, Node &node);

// A field that a timeline can change.
struct AnimatedField {
    enum class Interpolation { Linear, PerChannel, Step };

    void (*set)(Node &node, double value) = nullptr; // does nothing if the node's class lacks the field
    Interpolation interpolation = Interpolation::Linear;
};
// `set` is null if there is no such field.
AnimatedField findAnimatedField(std::string_view name);

} // namespace cocos2d
