#pragma once

#include <chrono>
#include <memory>

namespace kivo::device {
class DrawIndiceParam;
class KivoDevice;
} // namespace kivo::device
namespace kivo::fx {
class Effect;
}

namespace kivo::render {

// What a game shows as long as there are no worlds to draw: a cube, drawn by the effect cube\cube.kfx of its resources.
// The effect may have these parameters: the texture `picture`, from cube\cube.png, `seconds` since the start, and
// `aspect`, the window's width by its height.
class TurningCube {
public:
    // Null when the game has no such effect.
    static std::unique_ptr<TurningCube> Load(device::KivoDevice &device);

    void Draw();

private:
    TurningCube(device::KivoDevice &device, std::shared_ptr<fx::Effect> effect);
    void SetFloat(const char *param, float value);

    device::KivoDevice &device_;
    const std::shared_ptr<fx::Effect> effect_;
    std::shared_ptr<device::DrawIndiceParam> draw_;
    const std::chrono::steady_clock::time_point start_ = std::chrono::steady_clock::now();
};

} // namespace kivo::render
