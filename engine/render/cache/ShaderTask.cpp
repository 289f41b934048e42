#include "engine/render/cache/ShaderTask.h"

namespace kivo::render {

ShaderTask &ShaderTask::Instance() {
    static ShaderTask &task = *new ShaderTask;
    return task;
}

} // namespace kivo::render
