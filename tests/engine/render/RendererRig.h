#pragma once

#include "engine/render/D3DDevice.h"
#include "engine/render/Renderer.h"
#include "engine/render/cache/ShaderTask.h"
#include "tests/engine/render/resource/TextureFixture.h"
#include "tests/support/AssetsFolder.h"
#include "tests/support/headless/HeadlessDevice.h"

namespace kivo::render {

// The real renderer on a window that needs no display. It is set as the global renderer, and searches a temporary
// folder before the engine's resources. Link kivo_assets, kivo_game, kivo_headless and kivo_render.
//
//     RendererRig rig(64, 32, "OneLightOptimize='true'");
//     const Picture picture = rig.Show([&] { rig.renderer.AddRenderStep(...); ... });
class RendererRig : public TextureFiles {
public:
    // `settings` are the attributes of the element "render" in kivo.xml.
    explicit RendererRig(int32_t width = 64, int32_t height = 64, const std::string &settings = {},
                         Renderer &used = Renderer::Instance(), int32_t samples = 0)
        : TextureFiles(tests::kAssetsFolder), renderer(used), window_(uint32_t(width), uint32_t(height)) {
        common::g_interfaces.renderer = &renderer;
        common::g_interfaces.d3dDevice = &D3DDevice::Instance();
        Start({.width = width, .height = height, .multiSample = samples}, settings);
    }
    ~RendererRig() {
        Stop();
        common::g_interfaces.renderer = nullptr;
        common::g_interfaces.d3dDevice = nullptr;
    }

    // For tests that write files before the renderer starts, or that check the end of the renderer.
    void Start(const DeviceMode &mode, const std::string &settings = {}) {
        utils::XmlDoc config;
        const bool onDirect3D = tests::HeadlessDevice::GetUsualDrawing() == tests::HeadlessDevice::Drawing::Direct3D9;
        config.LoadFromMemory((onDirect3D ? "<kivo><render UseD3D9='true' " : "<kivo><render ") + settings +
                              "/></kivo>");
        renderer.SetConfig(config);
        if (!renderer.Initialize(window_.GetHandle(), mode))
            throw std::runtime_error("The renderer does not start: " + GetWarnings());
        ShaderTask::Instance().SetEnabled(false); // all frames must be complete
    }
    void Stop() {
        renderer.Prerelease();
        renderer.Release();
    }

    // Draws a frame like the game, and returns the window's content.
    tests::Picture Show(const std::function<void()> &queue = [] {}) {
        if (!renderer.BeginFrame()) throw std::runtime_error("The device is lost");
        queue();
        renderer.Render();
        renderer.FinishFrame();
        const auto picture = tests::Picture::Request(*device::KivoDevice::Current());
        renderer.EndRender();
        return *picture;
    }

    Renderer &renderer;
    platform::WindowHandle GetWindow() const { return window_.GetHandle(); }

private:
    tests::HeadlessWindow window_;
};

} // namespace kivo::render
