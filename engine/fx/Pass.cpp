#include "engine/fx/Pass.h"

#include "engine/fx/DefineTemplate.h"
#include "engine/fx/Effect.h"
#include "engine/fx/EffectFactory.h"
#include "engine/fx/LogInterface.h"

namespace kivo::fx {

void Pass::SetPipeline(std::shared_ptr<IPipeline> pipeline) {
    pipeline_ = std::move(pipeline);
    paramsBound_ = false;
    failedEpoch_ = 0;
}

void Pass::SetPipelineContext(std::shared_ptr<PipelineContext> context) {
    context_ = std::move(context);
    failedEpoch_ = 0;
}

uint64_t Pass::GetPipelineKey(const DefineTemplate &defineTemplate) const {
    const auto &vertex = GetShaderSource(ShaderStage::Vertex);
    return defineTemplate.KeyOf(vertex ? vertex->defines.get() : nullptr);
}

void Pass::MakePipeline(IApplied *device) {
    EffectFactory &factory = EffectFactory::Instance();
    auto *effect = static_cast<Effect *>(GetParent()->GetParent());
    std::shared_ptr<DefineTemplate> defineTemplate;
    uint64_t key = 0;
    uint32_t technique = 0, pass = 0;
    if (factory.behavior & (CacheReadPipeline | CacheWritePipeline)) {
        defineTemplate = factory.FindDefineTemplate(effect->GetPath());
        if (defineTemplate) key = GetPipelineKey(*defineTemplate);
        effect->FindPassIndex(this, &technique, &pass);
    }
    if (defineTemplate && factory.behavior & CacheReadPipeline)
        pipeline_ = factory.FetchPipelineByKey(effect->GetPath(), key, technique, pass, device, context_.get());
    if (pipeline_ && pipeline_->GetCheckCode() != effect->GetCheckCode()) pipeline_.reset();
    if (!pipeline_) {
        effect->RestoreDefines();
        pipeline_ = device->CompilePipeline(sources_[0], sources_[1], context_.get());
    }
    if (!pipeline_) return;

    pipeline_->SetCheckCode(effect->GetCheckCode());
    for (const auto &source : sources_)
        if (source) std::string().swap(source->text);
    context_.reset();
    // One that came from the cache is written again, too.
    if (defineTemplate && factory.behavior & CacheWritePipeline && !effect->IsCutShort())
        factory.StorePipeline(pipeline_.get(), effect->GetPath(), key, technique, pass);
}

std::string Pass::GetShaderFiles() const {
    std::string names;
    for (const auto &source : sources_)
        if (source) names += (names.empty() ? "" : ", ") + source->fileName;
    return names;
}

bool Pass::PreparePipeline(const ParamVector &params, IApplied *device) {
    if (!pipeline_) MakePipeline(device);
    failedEpoch_ = pipeline_ ? 0 : device->GetEpoch();
    if (!pipeline_) {
        LogError("[Pass::TestPipeline]Failed to comiple pipeline");
        return false;
    }
    pipeline_->SetFileNames(GetShaderFiles());
    pipeline_->BindParams(params, GetSamplerTextures());
    paramsBound_ = true;
    return true;
}

void Pass::Apply(const ParamVector &params, IApplied *device) const {
    device->SetPipeline(pipeline_);
    if (renderStates_) ApplyStateBlock(renderStates_.get(), device);
    for (uint32_t unit = 0; unit < samplerStates_.size(); ++unit)
        if (samplerStates_[unit]) ApplySamplerStateBlock(unit, samplerStates_[unit].get(), device);
    pipeline_->CommitParams(params, GetSamplerTextures());
}

} // namespace kivo::fx
