#pragma once

#include "uikit/render/IRenderer.h"
#include "uikit/render/QuadCommand.h"
#include "uikit/render/ScissorClip.h"

// Commands that a clipping node queues before and after its contents. Call the functions during the node's visit. The
// render states change when the commands run, and are restored afterwards.

namespace cocos2d {

class Node;

// A node whose children receive no touches where they are clipped.
class TouchClip {
public:
    virtual bool isClipped(const Vec2 &worldPoint) const = 0;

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

// Each open clip uses one bit of the stencil buffer, its layer. Contents are drawn where this bit and all lower ones
// are set.
//
//     commands.beginStencil(renderer, *this, inverted);
//     ... queue the shape ...
//     commands.beginContents(renderer);
//     ... queue the contents ...
//     commands.end(renderer);
class StencilCommands {
public:
    static constexpr int kLayerCount = 8;

    // True if a clip may begin here. Returns false if all layers are in use, which is logged once, and in a render
    // texture, because it has no stencil buffer.
    static bool isLayerFree(const IRenderer &renderer);

    StencilCommands();
    ~StencilCommands();

    // Uses the owner's global z order.
    void beginStencil(IRenderer &renderer, const Node &owner, bool inverted);
    void beginContents(IRenderer &renderer) { renderer.addCommand(&_afterDrawStencilCmd); }
    void end(IRenderer &renderer);

private:
    void onBeforeVisit();
    void onAfterDrawStencil();
    void writeLayer(bool set) const;

    static inline int s_layer = -1; // layer of the innermost clip that is being visited

    const RefPtr<GLProgramState> _clearState; // the UI's own program, because a game's program may discard pixels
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
