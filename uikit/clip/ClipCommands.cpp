/*
 * Queues commands around a node's contents that switch clipping on and off again, with a scissor
 * rectangle or with one bit of the stencil buffer. The calls made during the visit only add
 * commands; the callbacks bound in the constructors change the render states later, when the
 * renderer runs them. For a stencil they save the states, fill the window to reset the bit, let
 * the shape flip it, test the contents against it and restore. beginStencil and end must be
 * paired, because nested clips share the layer counter.
 */
#include "uikit/clip/ClipCommands.h"

#include "uikit/base/Director.h"
#include "uikit/base/Log.h"
#include "uikit/node/Node.h"
#include "uikit/shader/GLProgramState.h"

namespace cocos2d {

namespace {

hal::RenderStates &getStates() { return *hal::g_currentRenderer->getRenderStates(); }

} // namespace

// --- A rectangle

ScissorCommands::ScissorCommands() {
    // The callbacks keep `this` and read _rect when the command runs, so this object must stay
    // alive until then.
    _beforeVisitCmd.func = [this] { _clip.begin(_rect); };
    _afterVisitCmd.func = [this] { _clip.end(); };
}

void ScissorCommands::begin(IRenderer &renderer, float globalOrder, const Rect &worldRect) {
    _rect = worldRect;
    _beforeVisitCmd.init(globalOrder);
    _afterVisitCmd.init(globalOrder);
    renderer.addCommand(&_beforeVisitCmd);
}

// --- A stencil

bool StencilCommands::isLayerFree(const IRenderer &renderer) {
    static uint32_t warnedDirector = 0;
    // s_layer is -1 when no clip is open, so s_layer + 1 is the layer that the next clip would
    // take. With 8 layers, 7 is the last one.
    if (s_layer + 1 < kLayerCount) return !renderer.getTextureArea();
    if (const uint32_t director = Director::getInstance()->getObjectId();
        std::exchange(warnedDirector, director) != director)
        logWithLevel(kLogWarning, "cocos2d: the stencil buffer has %d layers; deeper nodes do not clip", kLayerCount);
    return false;
}

StencilCommands::StencilCommands()
    : _clearState(GLProgramState::getOrCreateWithGLProgramName(GLProgram::SHADER_NAME_POSITION_COLOR_NO_MVP)) {
    _clearQuad.setColor(Color4B::WHITE);
    _beforeVisitCmd.func = [this] { onBeforeVisit(); };
    // A normal clip clears the bit everywhere, and the shape sets it. An inverted clip sets it
    // everywhere, and the shape clears it.
    _afterClearStencilCmd.func = [this] { writeLayer(!_inverted); };
    _afterDrawStencilCmd.func = [this] { onAfterDrawStencil(); };
    _afterVisitCmd.func = [this] { getStates().setStencilState(&_savedStencilState); };
}

StencilCommands::~StencilCommands() = default;

void StencilCommands::beginStencil(IRenderer &renderer, const Node &owner, bool inverted) {
    _layerBit = 1u << ++s_layer;
    _inverted = inverted;
    const float order = owner.getGlobalZOrder();
    for (CustomCommand *command : {&_beforeVisitCmd, &_afterClearStencilCmd, &_afterDrawStencilCmd, &_afterVisitCmd})
        command->init(order);
    _groupCommand.init(order);
    renderer.addCommand(&_groupCommand);
    renderer.pushGroup(_groupCommand.getRenderQueueID());

    // Covers the whole window, not only its visible part, because all of it reaches the frame.
    _clearQuad.setCorners({Vec2::ZERO, Director::getInstance()->getWinSize()});
    _clearQuadCommand.init(order, nullptr, _clearState, BlendFunc::DISABLE, &_clearQuad, 1, Mat4::IDENTITY);
    renderer.addCommand(&_beforeVisitCmd);
    renderer.addCommand(&_clearQuadCommand);
    renderer.addCommand(&_afterClearStencilCmd);
}

void StencilCommands::end(IRenderer &renderer) {
    // Added before the group is closed, so that the states are restored right after the contents.
    renderer.addCommand(&_afterVisitCmd);
    renderer.popGroup();
    --s_layer;
}

void StencilCommands::onBeforeVisit() {
    hal::RenderStates &states = getStates();
    _savedDepthState = states.depth;
    _savedStencilState = states.stencil;
    writeLayer(_inverted);
    states.depth.depthWrite = false;
    states.setDepthState(nullptr);
}

// Everything that is drawn now fails the stencil test, and so changes only the layer's bit.
void StencilCommands::writeLayer(bool set) const {
    const hal::StencilState stencil{.enabled = true,
                                    .func = hal::CompareFunction::NEVER,
                                    .failOp = set ? hal::StencilOperation::REPLACE : hal::StencilOperation::ZERO,
                                    .readMask = _layerBit,
                                    .writeMask = _layerBit,
                                    .ref = int32_t(_layerBit)};
    getStates().setStencilState(&stencil);
}

void StencilCommands::onAfterDrawStencil() {
    // For layer 2 the bit is 4 and openLayers is 4 | 3 = 7: a pixel must be inside this clip and
    // both outer ones.
    const uint32_t openLayers = _layerBit | (_layerBit - 1);
    const hal::StencilState stencil{.enabled = true,
                                    .func = hal::CompareFunction::EQUAL,
                                    .readMask = openLayers,
                                    .writeMask = _layerBit,
                                    .ref = int32_t(openLayers)};
    getStates().setDepthState(&_savedDepthState);
    getStates().setStencilState(&stencil);
}

} // namespace cocos2d
