#include "engine/render/cache/ShaderTask.h"

#include "engine/framework/Clock.h"

namespace kivo::render {

ShaderTask &ShaderTask::Instance() {
    static ShaderTask &task = *new ShaderTask;
    return task;
}

void ShaderTask::Execute() {
    PiecewiseTask::Execute();
    lastWork_ = sys::GetTimeMs();
}

double ShaderTask::GetTimeOfLastWork() const { return isRunning ? sys::GetTimeMs() : lastWork_.load(); }

} // namespace kivo::render
