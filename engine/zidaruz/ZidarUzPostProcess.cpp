#include "engine/zidaruz/ZidarUzPostProcess.h"

#include "engine/common/log/LogPrint.h"
#include "engine/render/effect/ITechnique.h"
#include "engine/zidaruz/FilterChain.h"

namespace kivo::zidaruz {

ZidarUzPostProcess::ZidarUzPostProcess() = default;
ZidarUzPostProcess::~ZidarUzPostProcess() = default;

ZidarUzPostProcess &ZidarUzPostProcess::instance() {
    static ZidarUzPostProcess &postProcess = *new ZidarUzPostProcess;
    return postProcess;
}

render::IMaterial *ZidarUzPostProcess::addFilter(render::TargetId target, const char *techniqueName) {
    render::IRenderer *renderer = common::g_interfaces.renderer;
    const auto technique = renderer ? renderer->CreateTechniqueByName(techniqueName) : nullptr;
    const render::MaterialPtr material =
        technique && !technique->IsNull() ? renderer->CreateMaterialFromTechnique(*technique) : nullptr;
    if (!material) {
        common::LogError("RenderTargetAddFilter CreateEffectTechnique failed:%s", techniqueName);
        return nullptr;
    }
    std::unique_ptr<FilterChain> &chain = chains_[target];
    if (!chain) chain = std::make_unique<FilterChain>(*renderer, target);
    chain->Add(*material);
    return material.get();
}

void ZidarUzPostProcess::removeTarget(render::TargetId target) { chains_.erase(target); }
void ZidarUzPostProcess::clearAll() { chains_.clear(); }

void ZidarUzPostProcess::apply() {
    for (const auto &[target, chain] : chains_) chain->Queue();
}

} // namespace kivo::zidaruz
