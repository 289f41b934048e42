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

    // Nothing when the loader thread has no context for it: each pass then compiles its shaders when it is first drawn.
    void Compile(const std::shared_ptr<fx::Effect> &effect);

private:
    ShaderTask() : PiecewiseTask("ShaderTask", common::AsyncPriority::High) {}
};

} // namespace kivo::render
