#pragma once

#include <cstdint>

namespace kivo::render {

class RenderCommand;
class RenderTarget;
class SceneContext;
struct DrawItem;

// What a step draws, and where. The target is already bound, except in RenderDepends.
struct StepView {
    SceneContext &scene;
    RenderTarget &target;
    const RenderCommand *commands = nullptr;
    bool isMainView = false;     // gets post-processing
    bool continuesImage = false; // continues the image of earlier steps

    bool IsBackBuffer() const;
    // True if the view covers only a part of the window. A viewport that only changes the depth range does not count.
    bool IsPart() const { return IsPart(commands); }
    static bool IsPart(const RenderCommand *commands);
};

// A way to draw a scene context. Steps have no state, so one can run inside another. Each function makes the view's
// scene the active one. This class draws only the layers from 24 to 151.
class RenderStep {
public:
    virtual ~RenderStep() = default;

    // Called before the target is bound. Draws the textures that the view needs.
    virtual void RenderDepends(const StepView &) const {}
    virtual void Render(const StepView &view) const;
    virtual void RenderAfterPostProcess(const StepView &) const {}
    // Called last. Draws directly into the view's target.
    virtual void RenderLabels(const StepView &) const {}

protected:
    // Draws the layers from `first` to `last`, both included. Hot path.
    void RenderStages(const SceneContext &scene, uint8_t first, uint8_t last) const;
    virtual void RenderItem(const DrawItem &item) const;
};

// Draws the layers from 216 to 247. Clears depth and stencil first, unless the view has commands.
class UIRenderStep final : public RenderStep {
public:
    void Render(const StepView &view) const override;
};

// Only clears the color buffer, to 0.
class GlowMaskStep final : public RenderStep {
public:
    void Render(const StepView &view) const override;
};

// Enables writing to all four color channels. The mask also applies to clears.
void RestoreColorMask();
// Default states for a pass with its own technique: depth test and depth write, no stencil test, no blending.
void SetOpaqueStates();

// Names a part of the frame for graphics debuggers.
class [[nodiscard]] DeviceEvent {
public:
    explicit DeviceEvent(const char16_t *name);
    ~DeviceEvent();
    DeviceEvent(const DeviceEvent &) = delete;
};

} // namespace kivo::render
