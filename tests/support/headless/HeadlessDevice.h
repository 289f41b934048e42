#pragma once

#include "engine/device/KivoDevice.h"
#include "tests/support/headless/Picture.h"

#include <functional>

namespace kivo::fx {
class Effect;
}

namespace kivo::tests {

// A small window that needs no display, for whoever makes the device himself.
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

// A real device on such a window, with depth and stencil. It is the current device for as long as it lives.
//
//     HeadlessDevice gpu;
//     const Picture picture = gpu.Show([&] { ... draws ... });
class HeadlessDevice {
public:
    enum class Drawing { AtOnce, OnRenderThread, Direct3D9 }; // the first two by OpenGL

    // AtOnce, or Direct3D9 in a test that kivo_test_on_direct3d runs.
    static Drawing GetUsualDrawing();

    // Throws when there is no OpenGL.
    explicit HeadlessDevice(uint32_t width = 64, uint32_t height = 32, Drawing drawing = GetUsualDrawing());

    device::KivoDevice &operator*() const { return *device_; }
    device::KivoDevice *operator->() const { return device_.get(); }

    // One frame on black, and what the window shows then.
    Picture Show(const std::function<void()> &draw);

    // An effect of one pass that culls nothing, from the device's language. In GLSL the vertex shader's inputs have the
    // engine's names: position, normal, diffuse, blendIndices, texcoord0 to texcoord7. `declarations` stands before the
    // technique, `states` in the pass. Throws when it does not compile.
    struct Shaders {
        std::string vertex;
        std::string pixel;
        std::string declarations;
        std::string states;
    };
    std::shared_ptr<fx::Effect> Compile(const Shaders &shaders);
    // The next draws use it.
    void Use(fx::Effect &effect);
    // Fills the viewport with a 2D texture, upright if it was drawn into. OpenGL only.
    void DrawTexture(const std::shared_ptr<rm::KVResource> &texture);

private:
    HeadlessWindow window_;
    std::unique_ptr<device::KivoDevice> device_;
    std::shared_ptr<fx::Effect> showTexture_;
};

} // namespace kivo::tests
