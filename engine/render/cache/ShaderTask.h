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

    // Whether the loader thread has a context for it.
    static bool CanRun();
    // Nothing when it can't run: each pass then compiles its shaders when it is first drawn.
    void Compile(const std::shared_ptr<fx::Effect> &effect);

private:
    ShaderTask() : PiecewiseTask("ShaderTask", common::AsyncPriority::High) {}
};

} // namespace kivo::render
