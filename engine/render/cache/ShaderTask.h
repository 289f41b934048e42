#pragma once

#include "engine/render/cache/PiecewiseTask.h"

namespace kivo::render {

// Compiles the shaders that somebody has asked for on the loader thread, so that the first draw finds them ready:
// EffectTechnique::RequestShaders. Any thread.
class ShaderTask final : public PiecewiseTask {
public:
    static ShaderTask &Instance();

    // The device's owner says whether the loader thread may use the device. While it may not, each pass compiles its
    // shaders when it is first drawn.
    void SetEnabled(bool enabled) { isEnabled_ = enabled; }
    bool IsEnabled() const { return isEnabled_; }

private:
    ShaderTask() : PiecewiseTask("ShaderTask", common::AsyncPriority::High) {}

    std::atomic<bool> isEnabled_ = false;
};

} // namespace kivo::render
