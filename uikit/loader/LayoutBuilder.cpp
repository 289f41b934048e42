#include "uikit/loader/LayoutBuilder.h"

#include "engine/framework/Path.h"
#include "engine/framework/Text.h"
#include "uikit/base/Log.h"
#include "uikit/file/NodeRelativePath.h"
#include "uikit/label/Label.h"
#include "uikit/loader/ActionTimelineCache.h"
#include "uikit/loader/CachedCast.h"
#include "uikit/loader/NodeFields.h"
#include "uikit/node/LayerColor.h"
#include "uikit/particle/ParticleSystemQuad.h"
#include "uikit/richtext/RichText.h"
#include "uikit/sprite/SpriteFrameCache.h"
#include "uikit/ui/ObjectFactory.h"

#include <layout_generated.h>

#include <ranges>
#include <set>

namespace cocos2d {

using cocostudio::timeline::ActionTimeline, cocostudio::timeline::ActionTimelineCache;
using kivo::framework::FolderOf;

namespace {

constexpr size_t kBytesPerWeight = 64;
constexpr size_t kRichBytesPerWeight = 4; // in a narrow rich text each letter is a node

std::string_view view(const flatbuffers::String *text) {
    return text ? std::string_view(text->c_str(), text->size()) : std::string_view();
}

size_t weigh(const schema::Node &node) {
    size_t bytes = 0;
    for (const flatbuffers::String *text : {node.classname(), node.name(), node.text(), node.font(), node.file(),
                                            node.callback(), node.relativeTo(), node.placeholder()})
        bytes += view(text).size();
    if (node.images())
        for (const schema::Image *image : *node.images()) bytes += view(image->name()).size() + 1;
    return 1 + bytes / kBytesPerWeight;
}

// Returns the folder of a layout. A nested layout's name is relative to the folder of the outer layout, unless the file
// was found from a folder above that one.
std::string findFolderOf(const std::string &name, const std::string &fullPath) {
    const std::string outer = FileUtils::getInstance()->getNodeRelativePath();
    std::string base = outer;
    while (!kivo::sys::EndsWithNoCase(fullPath, base + name)) {
        if (base.empty()) return outer + FolderOf(name);
        base = FolderOf(base.substr(0, base.size() - 1));
    }
    return base + FolderOf(name);
}

Node *createParticles(const schema::Node &source) {
    ParticleSystemQuad *system = ParticleSystemQuad::create();
    if (source.file()) system->initWithFile(source.file()->str());
    return system;
}

// Timelines of a nested layout that do not play yet. This is the user object of the layout's root until the whole tree
// is handed out, because clones copy the user object.
struct WaitingTimelines : Ref {
    struct Entry {
        std::shared_ptr<const TimelineTracks> tracks;
        std::string rootName; // name of the root in the tracks; the outer layout may rename it
    };
    std::vector<Entry> entries; // several if the root of a nested layout is a nested layout itself
};

void play(const WaitingTimelines &waiting, Node &root) {
    const std::string name = root.getName();
    for (const auto &[tracks, rootName] : waiting.entries) {
        auto *timeline = makeAutoreleased<ActionTimeline>(tracks);
        root.setName(rootName);
        root.runAction(timeline);
        timeline->gotoFrameAndPlay(0, timeline->getDuration(), true);
    }
    root.setName(name);
}

// Starts the inner timelines first. If two of them move the same node, the outer one then wins.
void playWaitingTimelines(Node &root) {
    std::vector<Node *> nodes{&root};
    for (size_t next = 0; next < nodes.size(); ++next) {
        const NodeList &children = nodes[next]->getChildren();
        nodes.insert(nodes.end(), children.begin(), children.end());
    }
    for (Node *node : nodes | std::views::reverse)
        if (const RefPtr waiting(dynamic_cast<WaitingTimelines *>(node->getUserObject())); waiting) {
            node->setUserObject(nullptr);
            play(*waiting, *node);
        }
}

// A widget cannot be placed next to a sibling that does not exist.
void checkNeighbours(const schema::Node &parent, const std::string &layout) {
    std::set<std::string_view> names;
    for (const schema::Node *child : *parent.children()) names.insert(view(child->name()));
    for (const schema::Node *child : *parent.children())
        if (const std::string_view name = view(child->relativeTo()); !name.empty() && !names.contains(name))
            logOnce(kLogError, "cocos2d: CSLoader: the layout %s: relativeTo \"%s\" not found", layout.c_str(),
                    child->relativeTo()->c_str());
}

// The classes that are not widgets.
constexpr std::pair<std::string_view, Node *(*)(const schema::Node &)> kPlainClasses[] = {
    {"", [](auto &) { return Node::create(); }},
    {"Node", [](auto &) { return Node::create(); }},
    {"Sprite", [](auto &) -> Node * { return Sprite::create(); }},
    {"LayerColor", [](auto &) -> Node * { return LayerColor::create(); }},
    {"Label", [](auto &) -> Node * { return Label::create(); }},
    {"ParticleSystemQuad", createParticles},
};

} // namespace

Node *LayoutBuilder::build(const std::string &name, LayoutFile::Form form) {
    Node *root = buildTemplate(name, form).root;
    if (root && _hasNestedTimelines) playWaitingTimelines(*root);
    return root;
}

LayoutCaches::Template LayoutBuilder::buildTemplate(const std::string &name, LayoutFile::Form form) {
    Node *root = buildLayout(name, form);
    if (!_failure) return {root, _cost, _timeline, _hasNestedTimelines};
    logWithLevel(kLogError, "cocos2d: CSLoader: the layout %s cannot be loaded: %s", name.c_str(), _failure);
    return {};
}

bool LayoutBuilder::addCost(const LayoutCost &cost) {
    _cost = {_cost.weight + cost.weight, std::max(_cost.depth, _depth + cost.depth)};
    if (_cost.weight > kMaxWeight) _failure = "it has too many nodes";
    if (_cost.depth > kMaxDepth) _failure = "it is nested too deeply";
    return !_failure;
}

// --- Files

Node *LayoutBuilder::buildLayout(const std::string &name, LayoutFile::Form form) {
    const std::string fullPath = FileUtils::getInstance()->fullPathForFilename(name);
    if (const auto cached = _caches.templates.find(fullPath); cached != _caches.templates.end()) {
        logWithLevel(kLogNotice, "_nodeCaches: %s", fullPath.c_str());
        _timeline = cached->second.timeline;
        _hasNestedTimelines |= cached->second.hasNestedTimelines;
        return addCost(cached->second.cost) ? cached->second.root->clone() : nullptr;
    }
    const std::string &identity = fullPath.empty() ? name : fullPath; // a preloaded layout may outlive its file
    if (std::ranges::count(_chain, identity)) {
        logWithLevel(kLogError, "cocos2d: CSLoader: the layout %s contains itself", name.c_str());
        return nullptr;
    }
    const LayoutFile *file = open(name, identity, form);
    if (!file) return nullptr;

    const schema::Layout &layout = file->getRoot();
    logWithLevel(kLogDetail, "textureSizes = %d", int(flatbuffers::VectorLength(layout.textures())));
    const NodeRelativePath beside(findFolderOf(name, fullPath));
    if (layout.textures())
        for (const flatbuffers::String *sheet : *layout.textures()) {
            if (!addCost({1 + sheet->size() / kBytesPerWeight})) return nullptr;
            SpriteFrameCache::getInstance()->addSpriteFramesWithFile(sheet->str());
        }
    if (!layout.nodeTree()) {
        logWithLevel(kLogError, "cocos2d: CSLoader: the layout %s has no nodeTree", name.c_str());
        return nullptr;
    }
    _chain.push_back(identity);
    Node *root = buildTree(*layout.nodeTree());
    _chain.pop_back();
    _timeline =
        layout.timeline() ? ActionTimelineCache::getInstance()->getTracks(identity, layout.timeline()) : nullptr;
    return root;
}

// Each use of a nested timeline adds the weight of its tracks.
Node *LayoutBuilder::createNested(const std::string &name, LayoutFile::Form form) {
    Node *root = buildLayout(name, form);
    if (!root || !_timeline || _timeline->tracks.empty()) return root;
    if (!addCost({_timeline->tracks.size()})) return nullptr;
    const RefPtr waiting = makeRef<WaitingTimelines>();
    if (const auto *inner = dynamic_cast<WaitingTimelines *>(root->getUserObject())) waiting->entries = inner->entries;
    waiting->entries.push_back({_timeline, root->getName()});
    root->setUserObject(waiting);
    _hasNestedTimelines = true;
    return root;
}

const LayoutFile *LayoutBuilder::open(const std::string &name, const std::string &identity, LayoutFile::Form form) {
    if (const auto preloaded = _caches.files.find(name); preloaded != _caches.files.end()) return &preloaded->second;
    const auto [entry, isNew] = _files.try_emplace(identity);
    if (isNew) entry->second = LayoutFile::read(name, form);
    return entry->second ? &*entry->second : nullptr;
}

// --- Nodes

// Adds the children by name, because that overload of addChild() creates a real item in every kind of list.
Node *LayoutBuilder::buildTree(const schema::Node &source) {
    if (!addCost({weigh(source), 1})) return nullptr;
    ++_depth;
    Node *node = createNode(source);
    if (node && source.text() && as<ui::RichText>(*node) && !addCost({source.text()->size() / kRichBytesPerWeight}))
        node = nullptr;
    if (node) {
        readFields(source, *node);
        if (source.children()) {
            for (const schema::Node *childSource : *source.children())
                if (Node *child = buildTree(*childSource))
                    node->addChild(child, child->getLocalZOrder(), child->getName());
            if (!_failure) checkNeighbours(source, _chain.back());
        }
        readLastFields(source, *node);
    }
    --_depth;
    return node;
}

Node *LayoutBuilder::createNode(const schema::Node &source) {
    const std::string_view className = view(source.classname());
    if (className == "ProjectNode") {
        const std::string file(view(source.file()));
        if (const auto form = LayoutFile::getFormOf(file)) return createNested(file, *form);
        logOnce(kLogError, "cocos2d: CSLoader: the layout %s: \"%s\" is not the name of a layout",
                _chain.back().c_str(), file.c_str());
        return nullptr;
    }
    for (const auto &[name, create] : kPlainClasses)
        if (name == className) return create(source);
    Ref *object = ObjectFactory::getInstance()->createObject(className);
    if (Node *node = object ? as<Node>(*object) : nullptr) return node;
    logOnce(kLogError, "cocos2d: CSLoader: the layout %s: unknown class \"%s\"", _chain.back().c_str(),
            source.classname()->c_str());
    return Node::create();
}

} // namespace cocos2d
