#pragma once

#include "uikit/render/IRenderer.h"
#include "uikit/render/QuadCommand.h"
#include "uikit/render/ScissorClip.h"

// What a node that clips queues round its contents. The operations belong to its visit; the states are set when the
// commands run, and are afterwards as they were before.

namespace cocos2d {

class Node;

// A node whose children take no touch where they are cut away.
class TouchClip {
public:
    virtual bool clipsAway(const Vec2 &worldPoint) const = 0;

protected:
    ~TouchClip() = default;
};

class ScissorCommands {
public:
    ScissorCommands();
    ScissorCommands(const ScissorCommands &) = delete;
    ScissorCommands &operator=(const ScissorCommands &) = delete;

    void begin(IRenderer &renderer, float globalOrder, const Rect &worldRect);
    void end(IRenderer &renderer) { renderer.addCommand(&_afterVisitCmd); }

private:
    Rect _rect;
    ScissorClip _clip;
    CustomCommand _beforeVisitCmd, _afterVisitCmd;
};

// Each open clip has one bit of the stencil buffer, its layer. Contents are drawn where that bit and all below are set.
//
//     commands.beginStencil(renderer, *this, inverted);
//     ... queue the shape ...
//     commands.beginContents(renderer);
//     ... queue the contents ...
//     commands.end(renderer);
class StencilCommands {
public:
    static constexpr int kLayerCount = 8;

    // Whether a clip may begin here: not below the last layer, which is logged once, nor in a render texture, which has
    // no stencil buffer.
    static bool isLayerFree(const IRenderer &renderer);

    StencilCommands();
    ~StencilCommands();

    // At the owner's global order.
    void beginStencil(IRenderer &renderer, const Node &owner, bool inverted);
    void beginContents(IRenderer &renderer) { renderer.addCommand(&_afterDrawStencilCmd); }
    void end(IRenderer &renderer);

private:
    void onBeforeVisit();
    void onAfterDrawStencil();
    void writeLayer(bool set) const;

    static inline int s_layer = -1; // of the innermost clip that is being visited

    const RefPtr<GLProgramState> _clearState; // no program of a game's, which may discard
    uint32_t _layerBit = 0;
    bool _inverted = false;
    hal::DepthState _savedDepthState;
    hal::StencilState _savedStencilState;
    V3F_C4B_T2F_Quad _clearQuad;
    GroupCommand _groupCommand;
    QuadCommand _clearQuadCommand;
    CustomCommand _beforeVisitCmd, _afterClearStencilCmd, _afterDrawStencilCmd, _afterVisitCmd;
};

} // namespace cocos2d
