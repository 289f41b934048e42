#pragma once

#include <memory>

namespace kivo::device {
class DrawVerticeParam;
class KivoDevice;
} // namespace kivo::device
namespace kivo::fx {
class Effect;
}

namespace kivo::render {

// Shows the engine's charts over the picture while any is active. They are painted anew in every eighth frame.
class ChartOverlay {
public:
    explicit ChartOverlay(device::KivoDevice &device) : device_(device) {}

    void Draw();

private:
    void Paint();
    // The first time, from the engine's own resources; false without them.
    bool Load();

    device::KivoDevice &device_;
    std::shared_ptr<fx::Effect> effect_;
    std::shared_ptr<device::DrawVerticeParam> quad_;
    int frame_ = 0;
    bool isLoaded_ = false;
    bool isShown_ = false;
};

} // namespace kivo::render
