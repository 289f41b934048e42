#pragma once

#include <string_view>

// What the fields of a layout's node mean to each class: one table, for the reading and for timelines.

namespace cocos2d {

class Node;
namespace schema {
struct Node;
}

// Those that the source has and the node's class knows. A number that is none, and an unknown choice, are left out.
void readFields(const schema::Node &source, Node &node);
// Those that need the children.
void readLastFields(const schema::Node &source, Node &node);

// A field that a timeline can move.
struct AnimatedField {
    enum class Way { Linear, ByChannel, Jump };

    void (*set)(Node &node, double value) = nullptr; // it ignores a node of a class without the field
    Way way = Way::Linear;
};
// Without `set` when there is no such field.
AnimatedField findAnimatedField(std::string_view name);

} // namespace cocos2d
