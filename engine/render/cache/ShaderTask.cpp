#include "engine/render/cache/ShaderTask.h"

#include "engine/device/KivoDevice.h"
#include "engine/fx/Effect.h"

namespace kivo::render {

ShaderTask &ShaderTask::Instance() {
    static ShaderTask &task = *new ShaderTask;
    return task;
}

void ShaderTask::Compile(const std::shared_ptr<fx::Effect> &effect) {
    if (!isEnabled_) return;
    Add([wanted = std::weak_ptr(effect)] {
        if (const std::shared_ptr<fx::Effect> found = wanted.lock())
            found->MakePipelines(*device::KivoDevice::Current());
    });
}

} // namespace kivo::render
