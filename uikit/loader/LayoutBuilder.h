#pragma once

#include "uikit/loader/LayoutFile.h"
#include "uikit/node/Node.h"

#include <map>

namespace cocos2d {

namespace schema {
struct Node;
}

// What a build has made. A clone from the node cache counts as its build did.
struct LayoutCost {
    size_t weight = 0; // a node and a sprite sheet weigh one, and so do each 64 bytes of their texts; 4 of a rich text
    int depth = 0;     // of nodes below each other, through all files
};

// What has been prepared for the building of binary layouts.
struct LayoutCaches {
    struct Template {
        RefPtr<Node> root; // it is only ever cloned
        LayoutCost cost;
    };

    std::map<std::string, LayoutFile> files;   // by the name as it was given
    std::map<std::string, Template> templates; // by the full path
};

// One build of a layout, with all those that are nested in it. It runs no script.
//
// A small file can name one subtree, text or layout any number of times. So the build weighs what it makes, and is
// given up as a whole when that is too much or too deep.
class LayoutBuilder {
public:
    static constexpr size_t kMaxWeight = 20'000;
    static constexpr int kMaxDepth = 128;

    explicit LayoutBuilder(const LayoutCaches &caches) : _caches(caches) {}

    // Autoreleased. Null, with a line in the log, when the layout is refused.
    Node *build(const std::string &name, LayoutFile::Form form);
    const LayoutCost &getCost() const { return _cost; }

private:
    Node *buildLayout(const std::string &name, LayoutFile::Form form);
    const LayoutFile *open(const std::string &name, const std::string &identity, LayoutFile::Form form);
    Node *buildTree(const schema::Node &source);
    Node *createNode(const schema::Node &source);
    // Of what comes below the present node. False when the build is given up.
    bool addCost(const LayoutCost &cost);

    const LayoutCaches &_caches;
    std::map<std::string, std::optional<LayoutFile>> _files; // each is read once; none: it was refused
    std::vector<std::string> _chain;                         // the layouts that are being built
    LayoutCost _cost;
    int _depth = 0;                 // of the present node
    const char *_failure = nullptr; // why it is given up
};

} // namespace cocos2d
