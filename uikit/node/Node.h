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

// A place in the UI's tree, and the base of everything that is drawn. y points up, degrees turn clockwise. The anchor,
// a fraction of the content size, is the point that stands at the position and that the node scales and turns round.
//
// A parent holds its children. Actions, timers and listeners do not hold their node: they go with it, and they run only
// while it is in the running scene and not paused. Any of their callbacks may change the tree. Main thread only.
class Node : public Ref, public WalkListItem {
public:
    static constexpr int INVALID_TAG = -1;
    // Of nodes below each other, the root counted. Whatever walks a tree calls itself for each generation.
    static constexpr int kMaxTreeDepth = 1000;
    // Handed down by `visit`: what has changed, here or above, since the last one.
    enum : uint32_t { FLAGS_TRANSFORM_DIRTY = 1, FLAGS_CONTENT_SIZE_DIRTY = 2, FLAGS_DIRTY_MASK = 3 };

    static Node *create() { return makeAutoreleased<Node>(); }
    Node();
    ~Node() override;

    // A new, autoreleased node of the same class with the same properties and clones of the children. Actions, timers,
    // listeners and script data stay behind.
    virtual Node *clone() const;

    // --- Place and size, in the parent's space ---

    virtual void setPosition(const Vec2 &position) { changePlacement(_position, position); }
    void setPosition(float x, float y) { setPosition(Vec2{x, y}); }
    void setPositionX(float x) { setPosition(x, _position.y); }
    void setPositionY(float y) { setPosition(_position.x, y); }
    // Towards the viewer; it does not change the order of drawing.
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
    // The position is then that of the unscaled bottom left corner.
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

    // All turns count, so a float would have no room for the steps of what spins for days.
    virtual void setRotation(double degrees) { changePlacement(_rotation, degrees); }
    double getRotation() const { return _rotation; }

    // --- Spaces. A node's own has its origin at the bottom left of its content; the world is the root's parent ---

    Mat4 getNodeToParentTransform() const;
    Mat4 getNodeToWorldTransform() const;
    Vec2 convertToWorldSpace(const Vec2 &nodePoint) const;
    // Of a node that is scaled to nothing: a point outside any content.
    Vec2 convertToNodeSpace(const Vec2 &worldPoint) const;
    // Round the content, in the parent's space.
    virtual Rect getBoundingBox() const;

    // --- Looks ---

    virtual void setVisible(bool visible);
    bool isVisible() const { return _visible; }

    virtual void setColor(const Color3B &color);
    virtual void setOpacity(uint8_t opacity);
    const Color3B &getColor() const { return _color; }
    uint8_t getOpacity() const { return _opacity; }
    // The node's own, times what a cascading parent displays.
    const Color3B &getDisplayedColor() const { return _displayedColor; }
    uint8_t getDisplayedOpacity() const { return _displayedOpacity; }
    // Whether the children are tinted and faded with this node; not at first.
    void setCascadeColorEnabled(bool enabled);
    void setCascadeOpacityEnabled(bool enabled);
    bool isCascadeColorEnabled() const { return _cascadeColorEnabled; }
    bool isCascadeOpacityEnabled() const { return _cascadeOpacityEnabled; }

    // Among siblings: by this number, then as they were added; those below 0 come before their parent.
    void setLocalZOrder(int zOrder);
    int getLocalZOrder() const { return _localZOrder; }
    // Goes before the order of the tree; children do not inherit it, but for the node's own parts.
    void setGlobalZOrder(float zOrder);
    float getGlobalZOrder() const { return _globalZOrder; }
    // The flags of the cameras that see this node.
    void setCameraMask(uint16_t mask, bool applyChildren = true);
    uint16_t getCameraMask() const { return _cameraMask; }

    // What the node draws with; null for one that draws nothing. Null gives a node that draws its default back.
    virtual void setGLProgramState(GLProgramState *state);
    GLProgramState *getGLProgramState() const { return _glProgramState.get(); }
    // With the program's shared state.
    void setGLProgram(GLProgram *program);
    GLProgram *getGLProgram() const;

    // --- What the game attaches ---

    void setTag(int tag) { _tag = tag; }
    int getTag() const { return _tag; }
    void setName(const std::string &name) { _name = name; }
    const std::string &getName() const { return _name; }
    void setUserObject(Ref *object) { _userObject = object; }
    Ref *getUserObject() const { return _userObject; }
    // An object of the current script engine, held through it; may be null.
    void setScriptData(void *scriptObject);
    void *getScriptData() const { return _scriptData; }

    // --- The tree ---

    // Refuses, with a line in the log, a child that has a parent, is running, would be its own ancestor, or would
    // make the tree too deep. The shorter forms keep the child's own z order and tag; all of them end in the first.
    virtual void addChild(Node *child, int localZOrder, int tag);
    virtual void addChild(Node *child, int localZOrder, const std::string &name);
    void addChild(Node *child, int localZOrder);
    void addChild(Node *child);
    // Without `cleanup` the actions and timers of the child and all below it wait for the next parent.
    virtual void removeChild(Node *child, bool cleanup = true);
    virtual void removeAllChildren(bool cleanup = true);
    void removeFromParent(bool cleanup = true);

    Node *getParent() const { return _parent; }
    // The root, when that is a scene.
    Scene *getScene();
    // In the order of drawing.
    virtual const NodeList &getChildren() const;
    size_t getChildrenCount() const { return getChildren().size(); }
    // The first such child; no grandchild. Null when there is none, and for INVALID_TAG and the empty name.
    Node *getChildByTag(int tag) const;
    Node *getChildByName(std::string_view name) const;

    // --- Life in the running scene. Overriders call their base ---

    // Also ends a pause.
    virtual void onEnter();
    virtual void onExit();
    // Stops the actions and timers of this node and all below it. Listeners stay.
    virtual void cleanup();
    bool isRunning() const { return _running; }

    // Of this node alone: its actions, timers and listeners.
    void pause() { _active = false; }
    void resume() { _active = _running; }
    // Running, and not paused.
    bool isActive() const { return _active; }

    // Answers what runs: a clone when the action is in use elsewhere.
    Action *runAction(Action *action);
    void stopAction(Action *action);
    void stopActionByTag(int tag);
    void stopAllActions();
    Action *getActionByTag(int tag) const;
    size_t getNumberOfRunningActions() const;

    // The callback gets the seconds since its last call. An interval of 0 is every tick. A key that is in use gets the
    // new timer.
    void schedule(std::function<void(float)> callback, float interval, const std::string &key);
    void scheduleOnce(std::function<void(float)> callback, float delay, const std::string &key);
    void unschedule(const std::string &key);
    bool isScheduled(const std::string &key) const;
    // Has `update` called every tick.
    void scheduleUpdate();
    virtual void update(float /*seconds*/) {}

    // --- Drawing ---

    // Queues the drawing of this node and all below it. Hot; it multiplies only where something has moved, so a
    // `parentTransform` other than the last one must come with FLAGS_TRANSFORM_DIRTY. It leaves the director's matrix
    // stacks alone.
    virtual void visit(IRenderer *renderer, const Mat4 &parentTransform, uint32_t parentFlags);
    // Out of turn: with the director's renderer and model-view matrix. The nodes live until they have been drawn.
    void visit();
    // Queues the node's own commands. `transform` leads from its space to the world, and lasts until the next visit.
    virtual void draw(IRenderer * /*renderer*/, const Mat4 & /*transform*/, uint32_t /*flags*/) {}
    // Whether `draw` reaches that point of the node's own space; the clear pixels of a picture count too.
    virtual bool drawsAt(const Vec2 &nodePoint) const;

    // Where a node comes in the drawing of its tree: compare two with <. For sorting listeners; it allocates.
    using DrawOrder = std::vector<std::tuple<int, int, uint64_t>>;
    DrawOrder getDrawOrder() const;
    // Another number after anything that may have changed the order of running nodes.
    static uint64_t getDrawOrderRevision() { return s_drawOrderRevision; }

protected:
    // The two halves of `visit`, for an overrider that queues commands round the second. The first brings
    // _modelViewTransform up to date and answers the flags to hand on; the second draws children and self in order.
    uint32_t processParentFlags(const Mat4 &parentTransform, uint32_t parentFlags);
    void visitContents(IRenderer *renderer, uint32_t flags);
    bool isVisitableByVisitingCamera() const { return _cameraMask & s_visitingCameraFlags || !s_visitingCameraFlags; }

    // Whether that child is a part of what the node itself shows, as a button's title is. Parts have the node's global
    // z order, program and camera mask: those that there are when one of these is set, and those that come later.
    virtual bool isPart(const Node & /*child*/) const { return false; }
    virtual bool raisesParts() const { return true; }
    // What the parts draw with: the program that the game has set; null for the node's default.
    virtual GLProgramState *getProgramStateForParts() const;
    // From the node that this one is a part of. The program is one for pictures.
    virtual void setProgramStateAsPart(GLProgramState *state) { setGLProgramState(state); }
    void passProgramStateOn();
    // For this node alone. False when it has that already.
    bool drawWith(GLProgramState *state);

    // For the constructor of a node that draws: a key of the program cache, which has to outlive the node.
    void setDefaultProgram(const char *key);
    // The displayed colour or opacity has changed.
    virtual void updateColor() {}

    // The steps of `clone`: an autoreleased node of this class; the properties of a node of this class; its children.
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
    // To a part that has just come, or from one that goes.
    void lendLooks(Node &part, bool takesBack) const;

    void keepUntilDrawn();

    bool mayAdopt(const Node *child) const;
    int getHeight() const;
    void attachChild(Node *child, int localZOrder, bool isProtected);
    void detachChild(Node *child, bool cleanup);
    void abandonChildren(NodeList &children);
    void sortAllChildren() const;
    void visitChildren(IRenderer *renderer, uint32_t flags);
    void drawSelf(IRenderer *renderer, uint32_t flags);
    template <class Visit>
    void forEachChild(Visit visit);
    template <class Visit>
    void forEachPart(Visit visit);

    static constexpr uint16_t kDefaultCameraMask = 1;
    static inline uint64_t s_drawOrderRevision = 0;
    static inline uint16_t s_visitingCameraFlags = 0; // 0: there is no camera, and everything is seen

    // What a visit and an action touch lies first and together.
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
    bool _hasHadActions = false; // these three spare most nodes the look-ups when they go
    bool _hasHadTimers = false;
    bool _hasHadListeners = false;
    int _tag = INVALID_TAG;
    uint64_t _orderOfArrival = 0;
    Node *_parent = nullptr;
    mutable NodeList _children;
    NodeList *_protectedChildren = nullptr; // of a ProtectedNode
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
