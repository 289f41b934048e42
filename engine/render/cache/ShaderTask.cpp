/*
 * Runs pieces like its base class and notes the time after each run, which GetLastCompileTime
 * returns unless isRunning is set; then it returns the current time.
 */
#include "engine/render/cache/ShaderTask.h"

#include "engine/framework/Clock.h"

namespace kivo::render {

ShaderTask &ShaderTask::Instance() {
    static ShaderTask &task = *new ShaderTask;
    return task;
}

void ShaderTask::Execute() {
    PiecewiseTask::Execute();
    lastCompileTime_ = sys::GetTimeMs();
}

double ShaderTask::GetLastCompileTime() const { return isRunning ? sys::GetTimeMs() : lastCompileTime_.load(); }

} // namespace kivo::render
