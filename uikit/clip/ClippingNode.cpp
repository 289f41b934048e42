#include "uikit/clip/ClippingNode.h"

#include "uikit/base/Log.h"
#include "uikit/node/ProtectedNode.h"
#include "uikit/shader/GLProgramCache.h"
#include "uikit/shader/GLProgramState.h"

namespace cocos2d {

namespace {

GLProgram *getProgram(const char *key) { return GLProgramCache::getInstance()->getGLProgram(key); }

// Does nothing from within itself.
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

// --- The stencil's life

void ClippingNode::setStencil(Node *stencil) {
    for (const Node *ancestor = this; ancestor; ancestor = ancestor->getParent())
        if (ancestor == stencil)
            return logWithLevel(kLogError, "cocos2d: ClippingNode: the stencil holds the node itself");
    const RefPtr self(this);
    const RefPtr held(stencil);
    stopStencil();
    _stencil = held;
    startStencil();
}

// One that has a parent runs with that.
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
    if (!_stencil || !StencilCommands::isLayerFree()) return visitContents(renderer, flags);

    applyAlphaThreshold();
    _commands.beginStencil(*renderer, *this, _inverted);
    // It may be new, or have been visited for somebody else since.
    once(_inStencil, [&] { _stencil->visit(renderer, _modelViewTransform, flags | FLAGS_TRANSFORM_DIRTY); });
    _commands.beginContents(*renderer);
    visitContents(renderer, flags);
    _commands.end(*renderer);
}

void ClippingNode::applyAlphaThreshold() {
    const bool tests = _alphaThreshold < 1, isNew = !_alphaTest;
    if (isNew && !tests) return;
    if (isNew) {
        _alphaTest = makeRef<GLProgramState>(*getProgram(GLProgram::SHADER_NAME_POSITION_TEXTURE_ALPHA_TEST_NO_MV));
        _alphaTestWithMV = makeRef<GLProgramState>(*getProgram(GLProgram::SHADER_NAME_POSITION_TEXTURE_ALPHA_TEST));
    }
    const float threshold = tests ? _alphaThreshold : -1; // which every pixel passes
    if (std::exchange(_appliedThreshold, threshold) != threshold || isNew)
        for (GLProgramState *state : {_alphaTest.get(), _alphaTestWithMV.get()})
            state->setUniformFloat("CC_alpha_value", threshold);
    if (tests) giveAlphaTest(*_stencil);
}

// Shapes and plain colours have no picture to test.
void ClippingNode::giveAlphaTest(Node &node) {
    auto uses = [program = node.getGLProgram()](const char *key) { return program == getProgram(key); };
    if (uses(GLProgram::SHADER_NAME_POSITION_TEXTURE_COLOR) || uses(GLProgram::SHADER_NAME_POSITION_TEXTURE_ALPHA_TEST))
        node.setGLProgramState(_alphaTestWithMV);
    else if (node.getGLProgram() && !uses(GLProgram::SHADER_NAME_POSITION_LENGTH_TEXTURE_COLOR) &&
             !uses(GLProgram::SHADER_NAME_POSITION_COLOR_NO_MVP) && !uses(GLProgram::SHADER_NAME_POSITION_COLOR))
        node.setGLProgramState(_alphaTest);

    for (Node *child : node.getChildren()) giveAlphaTest(*child);
    if (const auto *owner = dynamic_cast<ProtectedNode *>(&node))
        for (Node *part : owner->getProtectedChildren()) giveAlphaTest(*part);
}

} // namespace cocos2d
