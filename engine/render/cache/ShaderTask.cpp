#include "engine/render/cache/ShaderTask.h"

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/device/KivoDevice.h"
#include "engine/fx/Effect.h"
#include "engine/loading/IAsyncLoader.h"

namespace kivo::render {

ShaderTask &ShaderTask::Instance() {
    static ShaderTask &task = *new ShaderTask;
    return task;
}

bool ShaderTask::CanRun() {
    const game::IAsyncLoader *loader = common::g_interfaces.asyncLoader;
    return loader && loader->IsThreadedGPURes() && device::KivoDevice::Current();
}

void ShaderTask::Compile(const std::shared_ptr<fx::Effect> &effect) {
    if (!CanRun()) return;
    Add([wanted = std::weak_ptr(effect)] {
        if (const std::shared_ptr<fx::Effect> found = wanted.lock())
            found->MakePipelines(*device::KivoDevice::Current());
    });
}

} // namespace kivo::render
