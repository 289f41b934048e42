#pragma once

#include "uikit/base/Color.h"
#include "uikit/base/Mat4.h"
#include "uikit/base/Ref.h"
#include "uikit/base/RefPtr.h"
#include "uikit/base/WalkList.h"

#include <functional>
#include <string>

namespace cocos2d {

class Action;
class GLProgram;
class GLProgramState;
class IRenderer;
class Node;
class Scene;

using NodeList = WalkList<Node>;

// A node of the UI tree, and the base class of everything that is drawn. y points up, and rotations are in degrees,
// clockwise. The anchor, a fraction of the content size, is the point at the node's position. The node scales and
// rotates around it.
//
// A parent holds references to its children. Actions, timers and listeners hold none to their node: they are removed
// when it is destroyed, and run only while it is in the running scene and not paused. All their callbacks may change
// the tree. Main thread only.
class Node : public Ref, public WalkListItem {
public:
    static constexpr int INVALID_TAG = -1;
    // Maximum number of levels in a tree, including the root. Limited, because functions that walk a tree are
    // recursive.
    static constexpr int kMaxTreeDepth = 1000;
    // Passed down by visit(): what has changed in this node or its ancestors since the last visit.
    enum : uint32_t { FLAGS_TRANSFORM_DIRTY = 1, FLAGS_CONTENT_SIZE_DIRTY = 2, FLAGS_DIRTY_MASK = 3 };

    static Node *create() { return makeAutoreleased<Node>(); }
    Node();
    ~Node() override;

    // Returns a new, autoreleased node of the same class, with the same properties and clones of the children. Actions,
    // timers, listeners and script data are not copied.
    virtual Node *clone() const;

    // --- Position and size, in the parent's space ---

    virtual void setPosition(const Vec2 &position) { changePlacement(_position, position); }
    void setPosition(float x, float y) { setPosition(Vec2{x, y}); }
    void setPositionX(float x) { setPosition(x, _position.y); }
    void setPositionY(float y) { setPosition(_position.x, y); }
    // Toward the viewer. Does not change the drawing order.
    void setPositionZ(float z) { changePlacement(_positionZ, z); }
    const Vec2 &getPosition() const { return _position; }
    float getPositionX() const { return _position.x; }
    float getPositionY() const { return _position.y; }
    float getPositionZ() const { return _positionZ; }

    virtual void setAnchorPoint(const Vec2 &anchor) { changePlacement(_anchorPoint, anchor); }
    virtual const Vec2 &getAnchorPoint() const { return _anchorPoint; }
    Vec2 getAnchorPointInPoints() const {
        return {_anchorPoint.x * _contentSize.width, _anchorPoint.y * _contentSize.height};
    }
    // If true, the position is that of the unscaled bottom left corner.
    void ignoreAnchorPointForPosition(bool ignore) { changePlacement(_ignoreAnchorPointForPosition, ignore); }
    bool isIgnoreAnchorPointForPosition() const { return _ignoreAnchorPointForPosition; }

    virtual void setContentSize(const Size &size);
    virtual const Size &getContentSize() const { return _contentSize; }

    virtual void setScale(float scaleX, float scaleY) { changePlacement(_scale, Vec2{scaleX, scaleY}); }
    void setScale(float scale) { setScale(scale, scale); }
    void setScaleX(float scaleX) { setScale(scaleX, _scale.y); }
    void setScaleY(float scaleY) { setScale(_scale.x, scaleY); }
    float getScale() const { return _scale.x; }
    float getScaleX() const { return _scale.x; }
    float getScaleY() const { return _scale.y; }

    // Full turns are kept. Nodes may spin for days, and a float would become too coarse for their steps.
    virtual void setRotation(double degrees) { changePlacement(_rotation, degrees); }
    double getRotation() const { return _rotation; }

    // --- Coordinate spaces. A node's space has its origin at the bottom left of its content. World space is the root's
    // parent space ---

    Mat4 getNodeToParentTransform() const;
    Mat4 getNodeToWorldTransform() const;
    Vec2 convertToWorldSpace(const Vec2 &nodePoint) const;
    // If the node is scaled to zero, returns a point outside of any content.
    Vec2 convertToNodeSpace(const Vec2 &worldPoint) const;
    // Bounding box of the content, in the parent's space.
    virtual Rect getBoundingBox() const;

    // --- Appearance ---

    virtual void setVisible(bool visible);
    bool isVisible() const { return _visible; }

    virtual void setColor(const Color3B &color);
    virtual void setOpacity(uint8_t opacity);
    const Color3B &getColor() const { return _color; }
    uint8_t getOpacity() const { return _opacity; }
    // The node's own value, multiplied by the parent's displayed value if the parent cascades it.
    const Color3B &getDisplayedColor() const { return _displayedColor; }
    uint8_t getDisplayedOpacity() const { return _displayedOpacity; }
    // If enabled, the children are tinted or faded with this node. Off by default.
    void setCascadeColorEnabled(bool enabled);
    void setCascadeOpacityEnabled(bool enabled);
    bool isCascadeColorEnabled() const { return _cascadeColorEnabled; }
    bool isCascadeOpacityEnabled() const { return _cascadeOpacityEnabled; }

    // Siblings are drawn by this number, then in the order in which they were added. Those below 0 are drawn before
    // their parent.
    void setLocalZOrder(int zOrder);
    int getLocalZOrder() const { return _localZOrder; }
    // Takes precedence over the order of the tree. Children do not inherit it, except the node's own parts.
    void setGlobalZOrder(float zOrder);
    float getGlobalZOrder() const { return _globalZOrder; }
    // The flags of the cameras that see this node.
    void setCameraMask(uint16_t mask, bool applyChildren = true);
    uint16_t getCameraMask() const { return _cameraMask; }

    // The program that draws the node, with its uniform values. Null if the node draws nothing. Setting null restores
    // the default program of a node that draws.
    virtual void setGLProgramState(GLProgramState *state);
    GLProgramState *getGLProgramState() const { return _glProgramState.get(); }
    // Uses the program's shared state.
    void setGLProgram(GLProgram *program);
    GLProgram *getGLProgram() const;

    // --- Data attached by the game ---

    void setTag(int tag) { _tag = tag; }
    int getTag() const { return _tag; }
    void setName(const std::string &name) { _name = name; }
    const std::string &getName() const { return _name; }
    void setUserObject(Ref *object) { _userObject = object; }
    Ref *getUserObject() const { return _userObject; }
    // An object of the current script engine. The node keeps it alive. May be null.
    void setScriptData(void *scriptObject);
    void *getScriptData() const { return _scriptData; }

    // --- The tree ---

    // Logs an error and does nothing if the child has a parent, is running, would be its own ancestor, or would make
    // the tree too deep. The shorter forms keep the child's own z order and tag. All of them call the first one.
    virtual void addChild(Node *child, int localZOrder, int tag);
    virtual void addChild(Node *child, int localZOrder, const std::string &name);
    void addChild(Node *child, int localZOrder);
    void addChild(Node *child);
    // If `cleanup` is false, the actions and timers of the child and its descendants continue when it gets a new
    // parent.
    virtual void removeChild(Node *child, bool cleanup = true);
    virtual void removeAllChildren(bool cleanup = true);
    void removeFromParent(bool cleanup = true);

    Node *getParent() const { return _parent; }
    // Returns the root if it is a scene, otherwise null.
    Scene *getScene();
    // In drawing order.
    virtual const NodeList &getChildren() const;
    size_t getChildrenCount() const { return getChildren().size(); }
    // Return the first match among the children, not among their descendants. Null if there is none, and for
    // INVALID_TAG and an empty name.
    Node *getChildByTag(int tag) const;
    Node *getChildByName(std::string_view name) const;

    // --- Life in the running scene. Overrides must call the base class ---

    // Also ends a pause.
    virtual void onEnter();
    virtual void onExit();
    // Stops the actions and timers of this node and its descendants. Listeners stay.
    virtual void cleanup();
    bool isRunning() const { return _running; }

    // These affect the actions, timers and listeners of this node, not those of its children.
    void pause() { _active = false; }
    void resume() { _active = _running; }
    // Running, and not paused.
    bool isActive() const { return _active; }

    // Returns the action that runs: a clone if `action` is already in use.
    Action *runAction(Action *action);
    void stopAction(Action *action);
    void stopActionByTag(int tag);
    void stopAllActions();
    Action *getActionByTag(int tag) const;
    size_t getNumberOfRunningActions() const;

    // The callback gets the seconds since its last call. An interval of 0 means every tick. Replaces a timer with the
    // same key.
    void schedule(std::function<void(float)> callback, float interval, const std::string &key);
    void scheduleOnce(std::function<void(float)> callback, float delay, const std::string &key);
    void unschedule(const std::string &key);
    bool isScheduled(const std::string &key) const;
    // Calls update() in every tick.
    void scheduleUpdate();
    virtual void update(float /*seconds*/) {}

    // --- Drawing ---

    // Queues the draw commands of this node and its descendants. Hot path: only computes matrices where something has
    // moved. So if `parentTransform` differs from that of the last visit, pass FLAGS_TRANSFORM_DIRTY. Does not change
    // the director's matrix stacks.
    virtual void visit(IRenderer *renderer, const Mat4 &parentTransform, uint32_t parentFlags);
    // An extra visit outside of the normal one, with the director's renderer and model-view matrix. Keeps the nodes
    // alive until they have been drawn.
    void visit();
    // Queues the node's own draw commands. `transform` converts from the node's space to the world, and stays valid
    // until the next visit.
    virtual void draw(IRenderer * /*renderer*/, const Mat4 & /*transform*/, uint32_t /*flags*/) {}
    // True if draw() covers this point of the node's space. Transparent pixels of a picture count, too.
    virtual bool drawsAt(const Vec2 &nodePoint) const;

    // Position of this node in the drawing order of its tree. Compare two of them with <. Meant for sorting listeners;
    // allocates memory.
    using DrawOrder = std::vector<std::tuple<int, int, uint64_t>>;
    DrawOrder getDrawOrder() const;
    // Changes whenever the drawing order of running nodes may have changed.
    static uint64_t getDrawOrderRevision() { return s_drawOrderRevision; }

protected:
    // The two halves of visit(), for overrides that queue commands before and after the second. The first updates
    // _modelViewTransform and returns the flags to pass on. The second draws the children and this node in order.
    uint32_t processParentFlags(const Mat4 &parentTransform, uint32_t parentFlags);
    void visitContents(IRenderer *renderer, uint32_t flags);
    bool isVisitableByVisitingCamera() const { return _cameraMask & s_visitingCameraFlags || !s_visitingCameraFlags; }

    // True if the child is a part of what this node shows, such as a button's title. Parts use the node's global z
    // order, program and camera mask, even if they are added later.
    virtual bool isPart(const Node & /*child*/) const { return false; }
    virtual bool appliesZOrderToParts() const { return true; }
    // The program for the parts: the one that the game has set, or null if this node uses its default.
    virtual GLProgramState *getProgramStateForParts() const;
    // Called by the node that this one is a part of. The program is one that draws pictures.
    virtual void setProgramStateAsPart(GLProgramState *state) { setGLProgramState(state); }
    void propagateProgramState();
    // Sets the program of this node, but not of its parts. Returns false if it has not changed.
    bool drawWith(GLProgramState *state);

    // Call in the constructor of a node that draws. `key` names a program in the program cache. The string must outlive
    // the node.
    void setDefaultProgram(const char *key);
    // Called when the displayed color or opacity has changed.
    virtual void updateColor() {}

    // The steps of clone(): create an autoreleased node of this class, copy the properties, copy the children.
    virtual Node *createCloneInstance() const { return create(); }
    virtual void copyProperties(const Node &source);
    virtual void copyChildren(const Node &source);

private:
    friend class ActionManager;
    friend class Camera;
    friend class EventDispatcher;
    friend class ProtectedNode;
    friend class Scheduler;

    // From the node's space to the parent's: x' = a x + c y + tx, y' = b x + d y + ty.
    struct Affine {
        float a = 1, b = 0, c = 0, d = 1, tx = 0, ty = 0;
    };

    template <class T>
    void changePlacement(T &field, const T &value) {
        if (field == value) return;
        field = value;
        _affineDirty = true;
        _dirtyFlags |= FLAGS_TRANSFORM_DIRTY;
    }
    const Affine &getAffine() const;
    void updateAffine() const;
    Mat4 applyTo(const Mat4 &parentTransform) const;
    void refreshDisplayedColor();
    // Applies the node's program, z order and camera mask to a new part, or takes them back from a part that is
    // removed.
    void applyStateToPart(Node &part, bool takesBack) const;

    void keepUntilDrawn();

    bool canAddChild(const Node *child) const;
    int getHeight() const;
    void attachChild(Node *child, int localZOrder, bool isProtected);
    void detachChild(Node *child, bool cleanup);
    void detachChildren(NodeList &children);
    void sortAllChildren() const;
    void visitChildren(IRenderer *renderer, uint32_t flags);
    void drawSelf(IRenderer *renderer, uint32_t flags);
    template <class Visit>
    void forEachChild(Visit visit);
    template <class Visit>
    void forEachPart(Visit visit);

    static constexpr uint16_t kDefaultCameraMask = 1;
    static inline uint64_t s_drawOrderRevision = 0;
    static inline uint16_t s_visitingCameraFlags = 0; // 0 without a camera: everything is visible

    // The members that visits and actions use come first, so that they are close together in memory.
    uint8_t _dirtyFlags = FLAGS_DIRTY_MASK;
    mutable bool _affineDirty = false;
    bool _visible = true;
    bool _active = false;
    Vec2 _position;
    float _positionZ = 0;
    int _localZOrder = 0;
    uint16_t _cameraMask = kDefaultCameraMask;
    bool _hasHadChildren = false;
    mutable bool _childrenUnsorted = false;
    mutable Affine _affine;

protected:
    Mat4 _modelViewTransform; // from the node's space to the world, as of the last visit

private:
    RefPtr<GLProgramState> _glProgramState;
    float _globalZOrder = 0;
    Vec2 _scale{1, 1};
    double _rotation = 0;
    Vec2 _anchorPoint;
    Size _contentSize;
    Color3B _color = Color3B::WHITE;
    uint8_t _opacity = 255;
    Color3B _displayedColor = Color3B::WHITE;
    uint8_t _displayedOpacity = 255;
    bool _cascadeColorEnabled = false;
    bool _cascadeOpacityEnabled = false;
    bool _ignoreAnchorPointForPosition = false;
    bool _running = false;
    bool _isProtected = false;
    bool _hasHadActions = false; // these three save most nodes the lookups when they are destroyed
    bool _hasHadTimers = false;
    bool _hasHadListeners = false;
    int _tag = INVALID_TAG;
    uint64_t _orderOfArrival = 0;
    Node *_parent = nullptr;
    mutable NodeList _children;
    NodeList *_protectedChildren = nullptr; // null unless this is a ProtectedNode
    std::string _name;
    RefPtr<Ref> _userObject;
    void *_scriptData = nullptr;
    const char *_defaultProgram = nullptr;
};

template <class Visit>
void Node::forEachChild(Visit visit) {
    _children.walk(visit);
    if (_protectedChildren) _protectedChildren->walk(visit);
}

template <class Visit>
void Node::forEachPart(Visit visit) {
    forEachChild([&](Node *child) {
        if (isPart(*child)) visit(child);
    });
}

} // namespace cocos2d
