#pragma once

#include "engine/render/cache/PiecewiseTask.h"

namespace kivo::render {

// Compiles the shaders that somebody has asked for on the loader thread, so that the first draw finds them ready:
// EffectTechnique::RequestShaders. Frames do without what waits here, so it comes before all other loads. Any thread.
class ShaderTask final : public PiecewiseTask {
public:
    static ShaderTask &Instance();

    // The device's owner says whether the loader thread may use the device. While it may not, each pass compiles its
    // shaders when it is first drawn.
    void SetEnabled(bool enabled) { isEnabled_ = enabled; }
    bool IsEnabled() const { return isEnabled_; }

    void Execute() override;
    // When the loader thread has last compiled some, in ms; now, while it does.
    double GetTimeOfLastWork() const;

private:
    ShaderTask() : PiecewiseTask("ShaderTask", common::AsyncPriority::Unset) {}

    std::atomic<bool> isEnabled_ = false;
    std::atomic<double> lastWork_ = 0;
};

} // namespace kivo::render
