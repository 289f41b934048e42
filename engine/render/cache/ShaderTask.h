#pragma once

#include "engine/render/cache/PiecewiseTask.h"

namespace kivo::fx {
class Effect;
}

namespace kivo::render {

// Compiles shaders on the loader thread, so that the first draw finds them ready. Any thread.
class ShaderTask final : public PiecewiseTask {
public:
    static ShaderTask &Instance();

    // The device's owner says whether the loader thread may use the device.
    void SetEnabled(bool enabled) { isEnabled_ = enabled; }
    bool IsEnabled() const { return isEnabled_; }
    // Nothing while it is off: each pass then compiles its shaders when it is first drawn.
    void Compile(const std::shared_ptr<fx::Effect> &effect);

private:
    ShaderTask() : PiecewiseTask("ShaderTask", common::AsyncPriority::High) {}

    std::atomic<bool> isEnabled_ = false;
};

} // namespace kivo::render
