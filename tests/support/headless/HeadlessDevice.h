#pragma once

#include "engine/device/KivoDevice.h"
#include "tests/support/headless/Picture.h"

#include <functional>

namespace kivo::fx {
class Effect;
}

namespace kivo::tests {

// A small window that needs no display. For code that creates the device itself.
class HeadlessWindow {
public:
    explicit HeadlessWindow(uint32_t width = 64, uint32_t height = 32);
    ~HeadlessWindow();
    HeadlessWindow(const HeadlessWindow &) = delete;
    HeadlessWindow &operator=(const HeadlessWindow &) = delete;

    platform::WindowHandle GetHandle() const { return handle_; }

private:
    platform::WindowHandle handle_;
};

// A real device on a HeadlessWindow, with depth and stencil. It is the current device as long as the object exists.
//
//     HeadlessDevice gpu;
//     const Picture picture = gpu.Show([&] { ... draws ... });
class HeadlessDevice {
public:
    enum class Drawing { AtOnce, OnRenderThread, Direct3D9 }; // the first two use OpenGL

    // Returns AtOnce, or Direct3D9 in tests that are run by kivo_test_on_direct3d.
    static Drawing GetUsualDrawing();

    // Throws if OpenGL is not available.
    explicit HeadlessDevice(uint32_t width = 64, uint32_t height = 32, Drawing drawing = GetUsualDrawing());

    device::KivoDevice &operator*() const { return *device_; }
    device::KivoDevice *operator->() const { return device_.get(); }

    // Draws one frame on a black background, and returns the window's content.
    Picture Show(const std::function<void()> &draw);

    // Compiles an effect with one pass and without culling, from source text in the device's shader language. In GLSL
    // the inputs of the vertex shader have the engine's names: position, normal, diffuse, blendIndices, texcoord0 to
    // texcoord7. `declarations` are inserted before the technique, `states` into the pass. Throws if the effect does
    // not compile.
    struct Shaders {
        std::string vertex;
        std::string pixel;
        std::string declarations;
        std::string states;
    };
    std::shared_ptr<fx::Effect> Compile(const Shaders &shaders);
    // Uses the effect for the next draws.
    void Use(fx::Effect &effect);
    // Fills the viewport with a 2D texture. It is upright if it is a render texture. OpenGL only.
    void DrawTexture(const std::shared_ptr<rm::KVResource> &texture);

private:
    HeadlessWindow window_;
    std::unique_ptr<device::KivoDevice> device_;
    std::shared_ptr<fx::Effect> showTexture_;
};

} // namespace kivo::tests
