#pragma once

#include "engine/render/target/IRenderCommand.h"

#include <optional>

namespace kivo::utils {
class XmlDoc;
}

namespace kivo::render {

// The command list that render steps run. A value type: copies are independent.
class RenderCommand final : public IRenderCommand {
public:
    void Release() override { delete this; }
    void ClearCommands() override;
    void SetClearDepth(bool enable, float depth) override;
    void SetClearColor(bool enable, math3d::Color32 color) override;
    void SetClearStencil(bool enable, uint32_t value) override;
    void SetClearRect(int32_t x, int32_t y, int32_t width, int32_t height) override;
    void SetViewport(const Viewport &viewport) override { viewport_ = viewport; }
    void SetOwnBackground(bool on, bool covers) override {
        hasOwnBackground_ = on;
        covers_ = on && covers;
    }

    // Runs the commands on the bound target.
    void Execute() const;
    bool HasClear() const { return (clear_ && clear_->flags) || background_; }
    bool ClearsDepth() const;
    bool HasOwnBackground() const { return hasOwnBackground_; }
    bool CoversOthers() const { return covers_ && HasClear(); }
    // Adds a clear that comes after the change of the viewport, and so affects only the viewport.
    void FillViewport(math3d::Color32 color) { background_ = color; }
    bool FillsViewport() const { return background_.has_value(); }
    const std::optional<Viewport> &GetViewport() const { return viewport_; }
    // The viewport, if the list uses only that part of the target. Empty if it clears colors, because that clears the
    // whole target.
    std::optional<Viewport> GetPart() const { return ownsTarget_ ? std::nullopt : viewport_; }
    // Returns a copy that does not clear the buffers in `flags` (device::ClearFlags).
    RenderCommand WithoutClear(uint32_t flags) const;
    void WriteReport(const utils::XmlDoc &parent) const;

private:
    struct ClearCmd {
        uint32_t flags = 0; // device::ClearFlags
        float depth = 0;
        uint32_t stencil = 0;
        math3d::Color32 color;
        int32_t x = 0, y = 0, width = 0, height = 0;
    };

    ClearCmd &SwitchClear(uint32_t flag, bool enable);

    std::optional<ClearCmd> clear_;
    std::optional<Viewport> viewport_;
    bool hasOwnBackground_ = false, covers_ = false, ownsTarget_ = false;
    std::optional<math3d::Color32> background_;
};

} // namespace kivo::render
