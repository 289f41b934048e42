/*
 * Keeps the links between parents and children consistent while nodes are added, removed, sorted
 * and searched. Adding passes canAddChild first and then attachChild, which links the child
 * completely before it enters. Removing goes through detachChild, which lets the child exit while
 * it is still linked. Sorting is put off: changes set _childrenUnsorted, and the next reader or
 * visit sorts by z order and then by arrival.
 */
#include "uikit/action/Scheduler.h"
#include "uikit/base/Log.h"
#include "uikit/node/Node.h"
#include "uikit/node/Scene.h"

// Parents and children, their order, and how they enter and leave the running scene. Entering, leaving and cleaning up
// run callbacks, which may change the tree. So each step keeps its node alive, and checks the state again before it
// continues.

namespace cocos2d {

namespace {

// Shared by all nodes and only counted up. A child that is added again gets a new number, so it
// goes behind its equals, and detachChild can tell the two stays apart.
uint64_t g_arrivals = 0;

// The drawing order within one node.
enum Band { kChildrenBelow, kProtectedBelow, kSelf, kProtectedAbove, kChildrenAbove };

template <class Predicate>
Node *findChild(const Node &parent, Predicate predicate) {
    const NodeList &children = parent.getChildren();
    const auto found = std::find_if(children.begin(), children.end(), predicate);
    return found == children.end() ? nullptr : *found;
}

} // namespace

// --- Adding

bool Node::canAddChild(const Node *child) const {
    auto refuse = [](const char *reason) {
        logWithLevel(kLogError, "cocos2d: Node::addChild: the child %s", reason);
        return false;
    };
    if (!child) return refuse("is null");
    if (child->_parent) return refuse("already has a parent");
    int depth = 0;
    for (const Node *ancestor = this; ancestor; ancestor = ancestor->_parent, ++depth)
        if (ancestor == child) return refuse("would be its own ancestor");
    // The depth counts this node and its ancestors, so a leaf added to a root needs 1 + 1 = 2
    // levels. The limit matters because visit, cleanup and others call themselves once per level.
    if (depth + child->getHeight() > kMaxTreeDepth) return refuse("would make the tree too deep");
    return !child->_running || refuse("is running by itself");
}

// Number of levels from this node down, including itself.
int Node::getHeight() const {
    int below = 0;
    for (const NodeList *children : {&_children, _protectedChildren})
        if (children)
            for (const Node *child : *children) below = std::max(below, child->getHeight());
    return below + 1;
}

void Node::addChild(Node *child, int localZOrder, int tag) {
    if (!canAddChild(child)) return;
    child->_tag = tag;
    attachChild(child, localZOrder, false);
}

void Node::addChild(Node *child, int localZOrder, const std::string &name) {
    // Checked here as well, so that a refused child keeps its old name.
    if (!canAddChild(child)) return;
    child->_name = name;
    addChild(child, localZOrder, child->_tag);
}

void Node::addChild(Node *child, int localZOrder) { addChild(child, localZOrder, child ? child->_tag : INVALID_TAG); }
void Node::addChild(Node *child) { addChild(child, child ? child->_localZOrder : 0); }

void Node::attachChild(Node *child, int localZOrder, bool isProtected) {
    NodeList &siblings = isProtected ? *_protectedChildren : _children;
    // Looking at the last sibling is enough, because the new child has the highest arrival number.
    // After a sibling at 0, another 0 is in order, but -1 needs a sort.
    if (const Node *last = siblings.back(); last && last->_localZOrder > localZOrder) _childrenUnsorted = true;
    siblings.add(child);
    _hasHadChildren = true;
    child->_parent = this;
    child->_isProtected = isProtected;
    child->_localZOrder = localZOrder;
    child->_orderOfArrival = ++g_arrivals;
    child->_dirtyFlags |= FLAGS_DIRTY_MASK;
    child->refreshDisplayedColor();
    if (isPart(*child)) applyStateToPart(*child, false);
    // Comes last, because the callback may look at the tree or change it. The reference keeps the
    // child alive if it removes itself while entering.
    if (_running) RefPtr(child)->onEnter();
}

// --- Removing

void Node::removeChild(Node *child, bool cleanup) {
    if (child && child->_parent == this && !child->_isProtected) detachChild(child, cleanup);
}

void Node::removeAllChildren(bool cleanup) {
    const RefPtr self(this);
    _children.walk([&](Node *child) { detachChild(child, cleanup); });
}

void Node::removeFromParent(bool cleanup) {
    if (!_parent) return;
    // A part goes straight to detachChild, because removeChild turns parts away.
    _isProtected ? _parent->detachChild(this, cleanup) : _parent->removeChild(this, cleanup);
}

void Node::detachChild(Node *child, bool cleanup) {
    const RefPtr self(this), held(child);
    const uint64_t arrival = child->_orderOfArrival;
    if (child->_running) child->onExit();
    // onExit may have removed the child already, or even removed it and added it to this parent
    // again. The arrival number reveals the second case, and the new stay is left alone.
    if (child->_parent != this || child->_orderOfArrival != arrival) return;
    if (isPart(*child)) applyStateToPart(*child, true);
    (child->_isProtected ? *_protectedChildren : _children).remove(child);
    child->_parent = nullptr;
    child->_dirtyFlags |= FLAGS_DIRTY_MASK;
    child->refreshDisplayedColor();
    if (cleanup) child->cleanup();
}

// For destructors. A child that is still referenced elsewhere becomes a root.
void Node::detachChildren(NodeList &children) {
    // All links are cut before the first callback, so that no onExit can reach the dying parent
    // through a sibling that is still waiting.
    for (Node *child : children) child->_parent = nullptr;
    children.walk([&](Node *child) {
        children.remove(child);
        child->_dirtyFlags |= FLAGS_DIRTY_MASK;
        child->refreshDisplayedColor();
        if (child->_running) child->onExit();
    });
}

// --- Lookup

Scene *Node::getScene() {
    Node *root = this;
    while (root->_parent) root = root->_parent;
    return dynamic_cast<Scene *>(root);
}

const NodeList &Node::getChildren() const {
    if (_childrenUnsorted) sortAllChildren();
    return _children;
}

Node *Node::getChildByTag(int tag) const {
    return tag == INVALID_TAG ? nullptr : findChild(*this, [&](const Node *child) { return child->_tag == tag; });
}

Node *Node::getChildByName(std::string_view name) const {
    return name.empty() ? nullptr : findChild(*this, [&](const Node *child) { return child->_name == name; });
}

// --- Order

void Node::setLocalZOrder(int zOrder) {
    if (zOrder == _localZOrder) return;
    _localZOrder = zOrder;
    if (_parent) _parent->_childrenUnsorted = true;
    ++s_drawOrderRevision;
}

void Node::setGlobalZOrder(float zOrder) {
    const float old = std::exchange(_globalZOrder, std::isnan(zOrder) ? 0 : zOrder); // NaN cannot be sorted
    ++s_drawOrderRevision;
    // As NaN is stored as 0, this comparison is false whenever nothing changed. With NaN it would
    // be true each time.
    if (old != _globalZOrder && appliesZOrderToParts())
        forEachPart([this](Node *part) { part->setGlobalZOrder(_globalZOrder); });
}

// A list cannot be sorted while it is walked. It is then sorted the next time.
void Node::sortAllChildren() const {
    auto drawnBefore = [](const Node *a, const Node *b) {
        return std::tie(a->_localZOrder, a->_orderOfArrival) < std::tie(b->_localZOrder, b->_orderOfArrival);
    };
    // Sorted in a statement of its own, so that a refusal by one list does not skip the other. The
    // flag stays set until both have succeeded.
    const bool protectedSorted = !_protectedChildren || _protectedChildren->sort(drawnBefore);
    _childrenUnsorted = !(_children.sort(drawnBefore) && protectedSorted);
}

Node::DrawOrder Node::getDrawOrder() const {
    DrawOrder steps{{kSelf, 0, 0}};
    for (const Node *node = this; node; node = node->_parent) {
        const bool below = node->_localZOrder < 0;
        const Band band = node->_isProtected ? (below ? kProtectedBelow : kProtectedAbove)
                                             : (below ? kChildrenBelow : kChildrenAbove);
        steps.emplace_back(band, node->_localZOrder, node->_parent ? node->_orderOfArrival : node->getObjectId());
    }
    // The steps were gathered upwards but must be compared from the root down. A node ends with
    // kSelf where its child has a step of its own, so a child at -1 (kChildrenBelow) sorts before
    // the node, and one at 2 (kChildrenAbove) after it.
    std::ranges::reverse(steps);
    return steps;
}

// --- The running scene

void Node::onEnter() {
    const RefPtr self(this);
    _running = _active = true;
    ++s_drawOrderRevision;
    forEachChild([this](Node *child) {
        // A callback can end the running state of this node, which stops the rest from entering.
        // It can also add a child, which attachChild has then entered already, so that child must
        // not enter twice.
        if (_running && !child->_running) child->onEnter();
    });
}

void Node::onExit() {
    const RefPtr self(this);
    _running = _active = false;
    forEachChild([this](Node *child) {
        if (!_running && child->_running) child->onExit();
    });
}

void Node::cleanup() {
    const RefPtr self(this);
    stopAllActions();
    if (_hasHadTimers) Scheduler::getInstance()->unscheduleAllForTarget(this);
    forEachChild([](Node *child) { child->cleanup(); });
}

} // namespace cocos2d
