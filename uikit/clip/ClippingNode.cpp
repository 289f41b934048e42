#include "uikit/clip/ClippingNode.h"

#include "uikit/base/Log.h"
#include "uikit/node/ProtectedNode.h"
#include "uikit/shader/GLProgramCache.h"
#include "uikit/shader/GLProgramState.h"

namespace cocos2d {

namespace {

GLProgram *getProgram(const char *key) { return GLProgramCache::getInstance()->getGLProgram(key); }

bool uses(const Node &node, const char *key) { return node.getGLProgram() == getProgram(key); }

// False for shapes and plain colors.
bool showsPicture(const Node &node) {
    return node.getGLProgram() && !uses(node, GLProgram::SHADER_NAME_POSITION_LENGTH_TEXTURE_COLOR) &&
           !uses(node, GLProgram::SHADER_NAME_POSITION_COLOR_NO_MVP) &&
           !uses(node, GLProgram::SHADER_NAME_POSITION_COLOR);
}

// Includes protected children. Returns references, because a label that is asked for its size releases its children.
std::vector<RefPtr<Node>> listAllChildren(const Node &node) {
    std::vector<RefPtr<Node>> children(node.getChildren().begin(), node.getChildren().end());
    if (const auto *owner = dynamic_cast<const ProtectedNode *>(&node))
        children.insert(children.end(), owner->getProtectedChildren().begin(), owner->getProtectedChildren().end());
    return children;
}

// True if the node or one of its descendants draws at a point of its parent's space.
bool covers(const Node &node, const Vec2 &point, bool countsPictures) {
    Mat4 toNode = node.getNodeToParentTransform();
    if (!node.isVisible() || !toNode.inverse()) return false;
    const Vec3 own = toNode.transformPoint({point.x, point.y, 0});
    if ((countsPictures || !showsPicture(node)) && node.drawsAt({own.x, own.y})) return true;
    return std::ranges::any_of(listAllChildren(node), [&](Node *child) {
        return covers(*child, {own.x, own.y}, countsPictures);
    });
}

// Runs `work` unless it is already running.
template <class Work>
void once(bool &busy, Work work) {
    if (std::exchange(busy, true)) return;
    work();
    busy = false;
}

} // namespace

ClippingNode *ClippingNode::create(Node *stencil) {
    ClippingNode *node = create();
    node->setStencil(stencil);
    return node;
}

ClippingNode::ClippingNode() { setDefaultProgram(GLProgram::SHADER_NAME_POSITION_COLOR); }
ClippingNode::~ClippingNode() { stopStencil(); }

void ClippingNode::copyProperties(const Node &source) {
    Node::copyProperties(source);
    const auto &node = static_cast<const ClippingNode &>(source);
    _alphaThreshold = node._alphaThreshold;
    _inverted = node._inverted;
    if (node._stencil) once(node._inStencil, [&] { setStencil(node._stencil->clone()); });
}

// --- Life cycle of the stencil

bool ClippingNode::refuses(const Node *stencil) const {
    for (const Node *ancestor = this; ancestor; ancestor = ancestor->getParent()) {
        if (ancestor != stencil) continue;
        logWithLevel(kLogError, "cocos2d: ClippingNode: the stencil contains the node itself");
        return true;
    }
    return false;
}

void ClippingNode::setStencil(Node *stencil) {
    if (refuses(stencil)) return;
    const RefPtr self(this);
    const RefPtr held(stencil);
    stopStencil();
    _stencil = held;
    startStencil();
}

// A stencil that has a parent runs together with its parent.
void ClippingNode::startStencil() {
    if (!isRunning() || !_stencil || _stencil->getParent() || _stencil->isRunning()) return;
    _runsStencil = true;
    RefPtr(_stencil)->onEnter();
}

void ClippingNode::stopStencil() {
    if (std::exchange(_runsStencil, false) && _stencil->isRunning()) RefPtr(_stencil)->onExit();
}

void ClippingNode::onEnter() {
    const RefPtr self(this);
    if (refuses(_stencil)) setStencil(nullptr); // this node is now inside its stencil: they would keep each other alive
    Node::onEnter();
    if (!_stencil) logWithLevel(kLogDetail, "ClippingNode warning: _stencil is nil.");
    startStencil();
}

void ClippingNode::onExit() {
    const RefPtr self(this);
    Node::onExit();
    stopStencil();
}

void ClippingNode::cleanup() {
    const RefPtr self(this);
    Node::cleanup();
    if (const RefPtr stencil = _stencil; stencil && !stencil->getParent() && !stencil->isRunning())
        once(_inStencil, [&] { stencil->cleanup(); });
}

// --- Drawing

void ClippingNode::visit(IRenderer *renderer, const Mat4 &parentTransform, uint32_t parentFlags) {
    if (!isVisible() || _inStencil) return;
    const uint32_t flags = processParentFlags(parentTransform, parentFlags);
    if (!hasContent()) return;
    if (!_stencil || !StencilCommands::isLayerFree(*renderer)) return visitContents(renderer, flags);

    applyAlphaThreshold();
    _commands.beginStencil(*renderer, *this, _inverted);
    visitStencil(*renderer, flags);
    _commands.beginContents(*renderer);
    visitContents(renderer, flags);
    _commands.end(*renderer);
}

// If the global z order differs from that of the surrounding commands, the stencil would be drawn before or after them,
// and be visible. A group keeps it in its place.
void ClippingNode::visitStencil(IRenderer &renderer, uint32_t flags) {
    const float order = getGlobalZOrder();
    const bool isGroup = order != 0 || _stencil->getGlobalZOrder() != 0;
    if (isGroup) {
        _stencilGroup.init(order);
        renderer.addCommand(&_stencilGroup);
        renderer.pushGroup(_stencilGroup.getRenderQueueID());
    }
    // The stencil may be new, or another node may have visited it, so its transforms have to be updated.
    once(_inStencil, [&] { RefPtr(_stencil)->visit(&renderer, _modelViewTransform, flags | FLAGS_TRANSFORM_DIRTY); });
    if (isGroup) renderer.popGroup();
}

void ClippingNode::applyAlphaThreshold() {
    const bool tests = _alphaThreshold < 1, isNew = !_alphaTest;
    if (isNew && !tests) return;
    if (isNew) {
        _alphaTest = makeRef<GLProgramState>(*getProgram(GLProgram::SHADER_NAME_POSITION_TEXTURE_ALPHA_TEST_NO_MV));
        _alphaTestWithMV = makeRef<GLProgramState>(*getProgram(GLProgram::SHADER_NAME_POSITION_TEXTURE_ALPHA_TEST));
    }
    const float threshold = tests ? _alphaThreshold : -1; // every pixel passes
    if (std::exchange(_appliedThreshold, threshold) != threshold || isNew)
        for (GLProgramState *state : {_alphaTest.get(), _alphaTestWithMV.get()})
            state->setUniformFloat("CC_alpha_value", threshold);
    if (tests) applyAlphaTest(*_stencil);
}

void ClippingNode::applyAlphaTest(Node &node) {
    const bool appliesModelView = uses(node, GLProgram::SHADER_NAME_POSITION_TEXTURE_COLOR) ||
                                  uses(node, GLProgram::SHADER_NAME_POSITION_TEXTURE_ALPHA_TEST);
    if (showsPicture(node)) node.setGLProgramState(appliesModelView ? _alphaTestWithMV : _alphaTest);
    for (Node *child : listAllChildren(node)) applyAlphaTest(*child);
}

// --- Touches

bool ClippingNode::isClipped(const Vec2 &worldPoint) const {
    const RefPtr stencil = _stencil;
    const bool countsPictures = !(_inverted && _alphaThreshold < 1);
    return stencil && covers(*stencil, convertToNodeSpace(worldPoint), countsPictures) == _inverted;
}

} // namespace cocos2d
