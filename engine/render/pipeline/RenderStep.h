#pragma once

#include <cstdint>

namespace kivo::render {

class RenderCommand;
class RenderTarget;
class SceneContext;
struct DrawItem;

// What one run of a step draws, and where. The target is bound.
struct StepView {
    SceneContext &scene;
    RenderTarget &target;
    const RenderCommand *commands = nullptr;
    bool isMainView = false; // post-processing is for it
    bool goesOn = false;     // with the picture of the main view before it

    bool IsBackBuffer() const;
    // One of several in the window. A range of the depths alone makes none.
    bool IsPart() const { return IsPart(commands); }
    static bool IsPart(const RenderCommand *commands);
};

// A way to draw a scene context. Steps keep nothing between their runs, so one may run inside another; each operation
// makes its view's scene the one that draws see. This one draws the layers from 24 to 151 and nothing else.
class RenderStep {
public:
    virtual ~RenderStep() = default;

    // Before the target is bound: the pictures that the view will need.
    virtual void RenderDepends(const StepView &) const {}
    virtual void Render(const StepView &view) const;
    virtual void RenderAfterPostProcess(const StepView &) const {}
    // Last, straight into the view's target.
    virtual void RenderLabels(const StepView &) const {}

protected:
    // Layer by layer, both ends included. Hot.
    void RenderStages(const SceneContext &scene, uint8_t first, uint8_t last) const;
    virtual void RenderItem(const DrawItem &item) const;
};

// The layers from 216 to 247, with a fresh depth and stencil buffer unless it is given commands.
class UIRenderStep final : public RenderStep {
public:
    void Render(const StepView &view) const override;
};

// Only clears the colours, to 0.
class GlowMaskStep final : public RenderStep {
public:
    void Render(const StepView &view) const override;
};

// All four channels are written again. Clears obey the mask too.
void RestoreColorMask();
// For a pass that brings its own technique: depth is tested and written, and there is no stencil and no blending.
void SetOpaqueStates();

// Names a stretch of the frame for graphics debuggers.
class [[nodiscard]] DeviceEvent {
public:
    explicit DeviceEvent(const char16_t *name);
    ~DeviceEvent();
    DeviceEvent(const DeviceEvent &) = delete;
};

} // namespace kivo::render
