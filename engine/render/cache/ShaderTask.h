#pragma once

#include "engine/render/cache/PiecewiseTask.h"

namespace kivo::render {

// Compiles requested shaders on the loader thread, so that they are ready for the first draw. See
// EffectTechnique::RequestShaders. Frames leave out what still waits for its shaders, so this task runs before all
// other loads. Thread-safe.
class ShaderTask final : public PiecewiseTask {
public:
    static ShaderTask &Instance();

    // Called by the owner of the device: whether the loader thread may use the device. If not, each pass compiles its
    // shaders when it is first drawn.
    void SetEnabled(bool enabled) { isEnabled_ = enabled; }
    bool IsEnabled() const { return isEnabled_; }

    void Execute() override;
    // The time at which the loader thread last compiled shaders, in ms. The current time while it is compiling.
    double GetLastCompileTime() const;

private:
    ShaderTask() : PiecewiseTask("ShaderTask", common::AsyncPriority::Unset) {}

    std::atomic<bool> isEnabled_ = false;
    std::atomic<double> lastCompileTime_ = 0;
};

} // namespace kivo::render
