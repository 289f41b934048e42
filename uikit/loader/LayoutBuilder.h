#pragma once

#include "uikit/loader/LayoutFile.h"
#include "uikit/node/Node.h"

#include <map>
#include <memory>

namespace cocos2d {

namespace schema {
struct Node;
}
struct TimelineTracks;

// What a build has made. A clone from the node cache counts as its build did.
struct LayoutCost {
    // A node, a sprite sheet and a track of a nested timeline weigh one, and so do each 64 bytes of their texts; 4 of a
    // rich text.
    size_t weight = 0;
    int depth = 0; // of nodes below each other, through all files
};

// What has been prepared for the building of binary layouts.
struct LayoutCaches {
    struct Template {
        RefPtr<Node> root; // it is only ever cloned
        LayoutCost cost;
        std::shared_ptr<const TimelineTracks> timeline; // the layout's own; null for one without
        bool hasNestedTimelines = false;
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

    // Autoreleased. Null, with a line in the log, when the layout is refused. The timelines of nested layouts play.
    Node *build(const std::string &name, LayoutFile::Form form);
    // For the node cache: there the timelines wait for a clone that is handed out. Its root is null as above.
    LayoutCaches::Template buildTemplate(const std::string &name, LayoutFile::Form form);

private:
    Node *buildLayout(const std::string &name, LayoutFile::Form form);
    const LayoutFile *open(const std::string &name, const std::string &identity, LayoutFile::Form form);
    Node *buildTree(const schema::Node &source);
    Node *createNode(const schema::Node &source);
    Node *createNested(const std::string &name, LayoutFile::Form form);
    // Of what comes below the present node. False when the build is given up.
    bool addCost(const LayoutCost &cost);

    const LayoutCaches &_caches;
    std::map<std::string, std::optional<LayoutFile>> _files; // each is read once; none: it was refused
    std::vector<std::string> _chain;                         // the layouts that are being built
    std::shared_ptr<const TimelineTracks> _timeline;         // of the layout that was built last
    bool _hasNestedTimelines = false;
    LayoutCost _cost;
    int _depth = 0;                 // of the present node
    const char *_failure = nullptr; // why it is given up
};

} // namespace cocos2d
