/*
 * Exposes Node, the base of the visible classes, and ProtectedNode to scripts. The tables cover
 * the transform, the look, the tree of children, and the actions and timers. Node also gets a
 * Python attribute, data, which is not a table row but a pair of C getter and setter functions.
 * Both go through GetNodeForData, which turns the Python object into the node or raises an error
 * if the node no longer exists.
 */
#include "engine/zidaruz/script/Class.h"
#include "uikit/action/Action.h"
#include "uikit/node/ProtectedNode.h"
#include "uikit/node/Scene.h"
#include "uikit/shader/GLProgramState.h"

namespace kivo::zidaruz {

using namespace cocos2d;

namespace {

// Where a C++ name is overloaded, Pick selects a version by its parameter types, since the bare
// address would be ambiguous. addChild has two forms with three arguments, told apart by the type
// of the last: addChild(child, 5, 7) sets the tag 7, and addChild(child, 5, "icon") sets the name.
// visit offers just the form without arguments. The remove rows pass true as the last argument if
// it is left out.
constexpr Methods<Node> kNode = {
    Static<"create", &Node::create>,
    Method<"clone", &Node::clone>,

    Method<"setPosition", Pick<const Vec2 &>(&Node::setPosition), Pick<float, float>(&Node::setPosition)>,
    Method<"setPositionX", &Node::setPositionX>,
    Method<"setPositionY", &Node::setPositionY>,
    Method<"setPositionZ", &Node::setPositionZ>,
    Method<"getPosition", &Node::getPosition>,
    Method<"getPositionX", &Node::getPositionX>,
    Method<"getPositionY", &Node::getPositionY>,
    Method<"getPositionZ", &Node::getPositionZ>,
    Method<"setAnchorPoint", &Node::setAnchorPoint>,
    Method<"getAnchorPoint", &Node::getAnchorPoint>,
    Method<"getAnchorPointInPoints", &Node::getAnchorPointInPoints>,
    Method<"ignoreAnchorPointForPosition", &Node::ignoreAnchorPointForPosition>,
    Method<"isIgnoreAnchorPointForPosition", &Node::isIgnoreAnchorPointForPosition>,
    Method<"setContentSize", &Node::setContentSize>,
    Method<"getContentSize", &Node::getContentSize>,
    Method<"setScale", Pick<float>(&Node::setScale), Pick<float, float>(&Node::setScale)>,
    Method<"setScaleX", &Node::setScaleX>,
    Method<"setScaleY", &Node::setScaleY>,
    Method<"getScale", &Node::getScale>,
    Method<"getScaleX", &Node::getScaleX>,
    Method<"getScaleY", &Node::getScaleY>,
    Method<"setRotation", &Node::setRotation>,
    Method<"getRotation", &Node::getRotation>,
    Method<"getNodeToParentTransform", &Node::getNodeToParentTransform>,
    Method<"getNodeToWorldTransform", &Node::getNodeToWorldTransform>,
    Method<"convertToWorldSpace", &Node::convertToWorldSpace>,
    Method<"convertToNodeSpace", &Node::convertToNodeSpace>,
    Method<"getBoundingBox", &Node::getBoundingBox>,

    Method<"setVisible", &Node::setVisible>,
    Method<"isVisible", &Node::isVisible>,
    Method<"setColor", &Node::setColor>,
    Method<"getColor", &Node::getColor>,
    Method<"getDisplayedColor", &Node::getDisplayedColor>,
    Method<"setOpacity", &Node::setOpacity>,
    Method<"getOpacity", &Node::getOpacity>,
    Method<"getDisplayedOpacity", &Node::getDisplayedOpacity>,
    Method<"setCascadeColorEnabled", &Node::setCascadeColorEnabled>,
    Method<"isCascadeColorEnabled", &Node::isCascadeColorEnabled>,
    Method<"setCascadeOpacityEnabled", &Node::setCascadeOpacityEnabled>,
    Method<"isCascadeOpacityEnabled", &Node::isCascadeOpacityEnabled>,
    Method<"setLocalZOrder", &Node::setLocalZOrder>,
    Method<"getLocalZOrder", &Node::getLocalZOrder>,
    Method<"setGlobalZOrder", &Node::setGlobalZOrder>,
    Method<"getGlobalZOrder", &Node::getGlobalZOrder>,
    Method<"setCameraMask", Defaults<&Node::setCameraMask, true>>,
    Method<"getCameraMask", &Node::getCameraMask>,
    Method<"setGLProgramState", &Node::setGLProgramState>,
    Method<"getGLProgramState", &Node::getGLProgramState>,
    Method<"setGLProgram", &Node::setGLProgram>,
    Method<"getGLProgram", &Node::getGLProgram>,
    Method<"visit", Pick<>(&Node::visit)>,

    Method<"setTag", &Node::setTag>,
    Method<"getTag", &Node::getTag>,
    Method<"setName", &Node::setName>,
    Method<"getName", &Node::getName>,
    Method<"setUserObject", &Node::setUserObject>,
    Method<"getUserObject", &Node::getUserObject>,

    Method<"addChild", Pick<Node *>(&Node::addChild), Pick<Node *, int>(&Node::addChild),
           Pick<Node *, int, int>(&Node::addChild), Pick<Node *, int, const std::string &>(&Node::addChild)>,
    Method<"removeChild", Defaults<&Node::removeChild, true>>,
    Method<"removeAllChildren", Defaults<&Node::removeAllChildren, true>>,
    Method<"removeFromParent", Defaults<&Node::removeFromParent, true>>,
    Method<"getParent", &Node::getParent>,
    Method<"getScene", &Node::getScene>,
    Method<"getChildren", &Node::getChildren>,
    Method<"getChildrenCount", &Node::getChildrenCount>,
    Method<"getChildByTag", &Node::getChildByTag>,
    Method<"getChildByName", &Node::getChildByName>,

    Method<"isRunning", &Node::isRunning>,
    Method<"pause", &Node::pause>,
    Method<"resume", &Node::resume>,
    Method<"runAction", &Node::runAction>,
    Method<"stopAction", &Node::stopAction>,
    Method<"stopActionByTag", &Node::stopActionByTag>,
    Method<"stopAllActions", &Node::stopAllActions>,
    Method<"getActionByTag", &Node::getActionByTag>,
    Method<"getNumberOfRunningActions", &Node::getNumberOfRunningActions>,
    Method<"schedule", &Node::schedule>,
    Method<"scheduleOnce", &Node::scheduleOnce>,
    Method<"unschedule", &Node::unschedule>,
    Method<"isScheduled", &Node::isScheduled>,
};

// addProtectedChild(child) means order 0 and no tag. Protected children have their own list, so
// getChildren of the base does not replace getProtectedChildren.
constexpr Methods<ProtectedNode> kProtectedNode = {
    Static<"create", &ProtectedNode::create>,
    Method<"addProtectedChild", Defaults<&ProtectedNode::addProtectedChild, 0, Node::INVALID_TAG>>,
    Method<"removeProtectedChild", Defaults<&ProtectedNode::removeProtectedChild, true>>,
    Method<"removeAllProtectedChildren", Defaults<&ProtectedNode::removeAllProtectedChildren, true>>,
    Method<"getProtectedChildren", &ProtectedNode::getProtectedChildren>,
};

// Returns null with an error set if the node is gone.
Node *GetNodeForData(PyObject *self) {
    // A Python object can outlive its node, so the pointer must be tested before use.
    Node *node = KitObject::Unwrap<Node>(self);
    // The class prefix and the attribute name fill the message, so the error says what the script
    // tried to reach.
    if (!node) PyErr_Format(PyExc_RuntimeError, python::kDestroyedReceiver, g_class<Node>.prefix, "data");
    return node;
}

// The second parameter is the closure of the attribute table, which is not used here.
PyObject *GetData(PyObject *self, void *) {
    const Node *node = GetNodeForData(self);
    // Null tells Python that an error is set, and GetNodeForData has set it. Otherwise the engine
    // looks up the object that belongs to the script data of the node.
    return node ? python::FromObject(PythonEngine::Instance().FindScriptObject(node->getScriptData())) : nullptr;
}

// Python calls this for an assignment to node.data. It also does so for del node.data, and then
// data is null.
int SetData(PyObject *self, PyObject *data, void *) {
    // Comes first, so that a call from another thread ends before it touches the node.
    if (python::RefuseOtherThreads()) return -1;
    // Holds a reference until the function returns. Replacing the old data may drop the last other
    // reference to the node, and without this one the node could be destroyed during its own
    // method.
    const RefPtr node(GetNodeForData(self));
    if (node) node->setScriptData(data);
    // Python expects 0 for success and -1 with an error set. For a missing node, GetNodeForData
    // has already set the error.
    return node ? 0 : -1;
}

// The casts suit versions of Python that declare these text fields without const. The closure is
// left out and is therefore null.
const PyGetSetDef kAttributes[] = {
    {const_cast<char *>("data"), GetData, SetData,
     const_cast<char *>("object: Anything that you want to store. It exists as long as the node.")},
};

} // namespace

// This has to run before the binding functions of classes that derive from Node, such as those for
// sprites, labels and clipping nodes. The attribute table is passed for Node alone, and
// ProtectedNode names Node as its base.
void BindNode() {
    BindClass<Node, Ref>(kCore, "Node", kNode, kAttributes);
    BindClass<ProtectedNode, Node>(kCore, "ProtectedNode", kProtectedNode);
}

} // namespace kivo::zidaruz
