#pragma once

#include "engine/render/IRenderer.h"

#include <memory>

namespace kivo::device {
class KivoDevice;
}

namespace kivo::render {

class ChartOverlay;
class TurningCube;

class Renderer final : public IRenderer {
public:
    static Renderer &Instance();

    bool Initialize(int32_t window, const game::RenderSettings &mode) override;
    bool SetRenderMode(const game::RenderSettings &mode) override;
    bool BeginFrame() override;
    void Render() override;
    void EndRender() override;
    bool SaveScreenToFile(const char *path, image::ImageFileType format, common::AsyncPriority priority,
                          common::AsyncData **task) override;
    device::DeviceKind GetDeviceType() const override;
    // Nothing draws by kinds yet.
    int GetDrawCount(int) const override { return 0; }
    TexturePtr CreateTexture(const char *path, const TextureRequest &request, common::AsyncPriority priority,
                             common::AsyncData **task) override;
    TexturePtr CreateTextureClip(const char *path, const math3d::Rect &part) override;
    TexturePtr CreateEmptyTexture(const char *name, const TextureRequest &request) override;
    ITextureGroup *LoadTextureGroup(const char *path) override;
    ITexture *GetDefaultTexture(uint32_t colour, TextureKind kind) override;
    std::unique_ptr<ITextureShader> CreateTextureShader() override;
    void ReloadTexture(const char *path) override;
    void RefreshTextures() override;
    // The device goes. Initialize may follow.
    void Release();

private:
    Renderer();
    ~Renderer() = delete; // lives as long as the process

    std::unique_ptr<device::KivoDevice> device_;
    std::unique_ptr<TurningCube> cube_; // what there is to see without a world
    std::unique_ptr<ChartOverlay> charts_;
};

} // namespace kivo::render
