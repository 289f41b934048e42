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

// The cost of what a build has created. A clone from the node cache costs as much as its original.
struct LayoutCost {
    // A node, a sprite sheet and a track of a nested timeline add 1 each. So do every 64 bytes of text, and every 4
    // bytes of a rich text.
    size_t weight = 0;
    int depth = 0; // levels of nodes, through all nested files
};

// Data that has been preloaded for building binary layouts.
struct LayoutCaches {
    struct Template {
        RefPtr<Node> root; // only used for cloning
        LayoutCost cost;
        std::shared_ptr<const TimelineTracks> timeline; // timeline of this layout; null if it has none
        bool hasNestedTimelines = false;
    };

    std::map<std::string, LayoutFile> files;   // by the name in the request
    std::map<std::string, Template> templates; // by full path
};

// Builds one layout, with all layouts that are nested in it. Runs no scripts.
//
// A small file can refer to one subtree, text or layout any number of times. So the build adds up the weight of what it
// creates, and fails as a whole if this becomes too much or too deep.
class LayoutBuilder {
public:
    static constexpr size_t kMaxWeight = 20'000;
    static constexpr int kMaxDepth = 128;

    explicit LayoutBuilder(const LayoutCaches &caches) : _caches(caches) {}

    // Returns an autoreleased tree, whose nested timelines play. Logs an error and returns null if the layout is
    // refused.
    Node *build(const std::string &name, LayoutFile::Form form);
    // For the node cache. Nested timelines do not play until a clone is handed out. `root` is null if the layout is
    // refused.
    LayoutCaches::Template buildTemplate(const std::string &name, LayoutFile::Form form);

private:
    Node *buildLayout(const std::string &name, LayoutFile::Form form);
    const LayoutFile *open(const std::string &name, const std::string &identity, LayoutFile::Form form);
    Node *buildTree(const schema::Node &source);
    Node *createNode(const schema::Node &source);
    Node *createNested(const std::string &name, LayoutFile::Form form);
    // Adds the cost of something below the current node. Returns false if the build has failed.
    bool addCost(const LayoutCost &cost);

    const LayoutCaches &_caches;
    std::map<std::string, std::optional<LayoutFile>> _files; // each file is read once; empty if it was refused
    std::vector<std::string> _chain;                         // layouts that are being built
    std::shared_ptr<const TimelineTracks> _timeline;         // timeline of the layout that was built last
    bool _hasNestedTimelines = false;
    LayoutCost _cost;
    int _depth = 0;                 // level of the current node
    const char *_failure = nullptr; // the reason, if the build has failed
};

} // namespace cocos2d
