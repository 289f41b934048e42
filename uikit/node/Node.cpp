#include "uikit/node/Node.h"

#include "uikit/action/ActionManager.h"
#include "uikit/action/Scheduler.h"
#include "uikit/base/ScriptEngine.h"
#include "uikit/event/EventDispatcher.h"
#include "uikit/shader/GLProgramState.h"

// Properties, actions and timers of a node. The tree is in NodeTree.cpp; coordinate spaces and the visit are in
// NodeTransform.cpp.

namespace cocos2d {

namespace {

const std::string kUpdateKey = "__cc_update";

} // namespace

Node::Node() = default;

Node::~Node() {
    detachChildren(_children); // first: the rest may run scripts, which must not reach this node through a child
    stopAllActions();
    if (_hasHadTimers) Scheduler::getInstance()->unscheduleAllForTarget(this);
    if (_hasHadListeners) EventDispatcher::getInstance()->removeEventListenersForTarget(this);
    setScriptData(nullptr);
}

Node *Node::clone() const {
    Node *copy = createCloneInstance();
    copy->copyProperties(*this);
    copy->copyChildren(*this);
    if (_parent && _parent->isPart(*this)) _parent->applyStateToPart(*copy, true);
    return copy;
}

void Node::copyChildren(const Node &source) {
    for (Node *child : source.getChildren()) addChild(child->clone());
}

void Node::copyProperties(const Node &source) {
    setPosition(source._position);
    setPositionZ(source._positionZ);
    setAnchorPoint(source._anchorPoint);
    ignoreAnchorPointForPosition(source._ignoreAnchorPointForPosition);
    setContentSize(source.getContentSize());
    setScale(source._scale.x, source._scale.y);
    setRotation(source._rotation);
    setVisible(source._visible);
    setColor(source._color);
    setOpacity(source._opacity);
    setCascadeColorEnabled(source._cascadeColorEnabled);
    setCascadeOpacityEnabled(source._cascadeOpacityEnabled);
    setLocalZOrder(source._localZOrder);
    setGlobalZOrder(source._globalZOrder);
    setCameraMask(source._cameraMask);
    setGLProgramState(source._glProgramState);
    setTag(source._tag);
    setName(source._name);
    setUserObject(source._userObject);
}

void Node::setScriptData(void *scriptObject) {
    void *old = std::exchange(_scriptData, scriptObject);
    ScriptEngineProtocol *engine = ScriptEngineManager::getInstance()->getScriptEngine();
    if (engine && scriptObject) engine->retainScriptObject(scriptObject);
    if (engine && old) engine->releaseScriptObject(old);
}

// --- Appearance

void Node::setVisible(bool visible) {
    if (visible && !_visible) _dirtyFlags |= FLAGS_DIRTY_MASK; // hidden nodes miss changes of their parents
    _visible = visible;
}

void Node::setColor(const Color3B &color) {
    _color = color;
    refreshDisplayedColor();
}

void Node::setOpacity(uint8_t opacity) {
    _opacity = opacity;
    refreshDisplayedColor();
}

void Node::setCascadeColorEnabled(bool enabled) {
    _cascadeColorEnabled = enabled;
    forEachChild([](Node *child) { child->refreshDisplayedColor(); });
}

void Node::setCascadeOpacityEnabled(bool enabled) {
    _cascadeOpacityEnabled = enabled;
    forEachChild([](Node *child) { child->refreshDisplayedColor(); });
}

void Node::refreshDisplayedColor() {
    const Color3B tint = _parent && _parent->_cascadeColorEnabled ? _parent->_displayedColor : Color3B::WHITE;
    const uint8_t fade = _parent && _parent->_cascadeOpacityEnabled ? _parent->_displayedOpacity : 255;
    const Color4B shown = Color4B(_color, _opacity).tinted(Color4B(tint, fade));
    if (shown == Color4B(_displayedColor, _displayedOpacity)) return;
    _displayedColor = shown.toColor3B();
    _displayedOpacity = shown.a;
    updateColor();
    if (_cascadeColorEnabled || _cascadeOpacityEnabled)
        forEachChild([](Node *child) { child->refreshDisplayedColor(); });
}

void Node::setCameraMask(uint16_t mask, bool applyChildren) {
    _cameraMask = mask;
    forEachChild([&](Node *child) {
        if (applyChildren || isPart(*child)) child->setCameraMask(mask, applyChildren);
    });
}

void Node::setDefaultProgram(const char *key) {
    _defaultProgram = key;
    drawWith(nullptr);
}

bool Node::drawWith(GLProgramState *state) {
    const RefPtr wanted(state || !_defaultProgram ? state
                                                  : GLProgramState::getOrCreateWithGLProgramName(_defaultProgram));
    return std::exchange(_glProgramState, wanted) != wanted;
}

void Node::setGLProgramState(GLProgramState *state) {
    if (drawWith(state)) propagateProgramState();
}

void Node::setGLProgram(GLProgram *program) { setGLProgramState(GLProgramState::getOrCreateWithGLProgram(program)); }
GLProgram *Node::getGLProgram() const { return _glProgramState ? _glProgramState->getGLProgram() : nullptr; }

// --- Parts

GLProgramState *Node::getProgramStateForParts() const {
    const bool isDefault =
        _defaultProgram && _glProgramState == GLProgramState::getOrCreateWithGLProgramName(_defaultProgram);
    return isDefault ? nullptr : _glProgramState.get();
}

void Node::propagateProgramState() {
    forEachPart([this](Node *part) { part->setProgramStateAsPart(getProgramStateForParts()); });
}

// Leaves settings alone that have not been changed in this node.
void Node::applyStateToPart(Node &part, bool takesBack) const {
    if (_cameraMask != kDefaultCameraMask) part.setCameraMask(takesBack ? kDefaultCameraMask : _cameraMask);
    if (_globalZOrder != 0 && appliesZOrderToParts()) part.setGlobalZOrder(takesBack ? 0 : _globalZOrder);
    if (GLProgramState *state = getProgramStateForParts()) part.setProgramStateAsPart(takesBack ? nullptr : state);
}

// --- Actions and timers

Action *Node::runAction(Action *action) { return ActionManager::getInstance()->addAction(action, this); }

void Node::stopAction(Action *action) {
    if (action && action->getTarget() == this) ActionManager::getInstance()->removeAction(action);
}

void Node::stopActionByTag(int tag) { stopAction(getActionByTag(tag)); }

void Node::stopAllActions() {
    if (_hasHadActions) ActionManager::getInstance()->removeAllActionsFromTarget(this);
}

Action *Node::getActionByTag(int tag) const { return ActionManager::getInstance()->getActionByTag(tag, this); }

size_t Node::getNumberOfRunningActions() const {
    return ActionManager::getInstance()->getNumberOfRunningActionsInTarget(this);
}

void Node::schedule(std::function<void(float)> callback, float interval, const std::string &key) {
    Scheduler::getInstance()->schedule(std::move(callback), this, interval, key);
}

void Node::scheduleOnce(std::function<void(float)> callback, float delay, const std::string &key) {
    Scheduler::getInstance()->scheduleOnce(std::move(callback), this, delay, key);
}

void Node::unschedule(const std::string &key) { Scheduler::getInstance()->unschedule(key, this); }
bool Node::isScheduled(const std::string &key) const { return Scheduler::getInstance()->isScheduled(key, this); }

void Node::scheduleUpdate() {
    if (!isScheduled(kUpdateKey)) schedule([this](float seconds) { update(seconds); }, 0, kUpdateKey);
}

} // namespace cocos2d
