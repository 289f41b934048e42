#include "engine/fx/Pass.h"

#include "engine/fx/DefineTemplate.h"
#include "engine/fx/Effect.h"
#include "engine/fx/EffectFactory.h"
#include "engine/fx/EffectLog.h"

namespace kivo::fx {

void Pass::SetPipeline(std::shared_ptr<IPipeline> pipeline) {
    pipeline_ = std::move(pipeline);
    isCompiled_ = pipeline_ != nullptr;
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

std::shared_ptr<IPipeline> Pass::FetchOrCompile(Effect &effect, IApplied &device) {
    EffectFactory &factory = EffectFactory::Instance();
    std::shared_ptr<DefineTemplate> defineTemplate;
    uint64_t key = 0;
    uint32_t technique = 0, pass = 0;
    if (factory.behavior & (CacheReadPipeline | CacheWritePipeline)) {
        defineTemplate = factory.FindDefineTemplate(effect.GetPath());
        if (defineTemplate) key = GetPipelineKey(*defineTemplate);
        effect.FindPassIndex(this, &technique, &pass);
    }
    std::shared_ptr<IPipeline> pipeline;
    if (defineTemplate && factory.behavior & CacheReadPipeline)
        pipeline = factory.FetchPipelineByKey(effect.GetPath(), key, technique, pass, &device, context_.get());
    if (pipeline && pipeline->GetCheckCode() != effect.GetCheckCode()) pipeline.reset();
    if (!pipeline) {
        effect.RestoreDefines();
        pipeline = device.CompilePipeline(sources_[0], sources_[1], context_.get());
    }
    if (!pipeline) return nullptr;

    pipeline->SetCheckCode(effect.GetCheckCode());
    // A pipeline from the cache is saved again, too.
    if (defineTemplate && factory.behavior & CacheWritePipeline && !effect.IsTruncated())
        factory.StorePipeline(pipeline.get(), effect.GetPath(), key, technique, pass);
    return pipeline;
}

std::string Pass::GetShaderFiles() const {
    std::string names;
    for (const auto &source : sources_)
        if (source) names += (names.empty() ? "" : ", ") + source->fileName;
    return names;
}

bool Pass::MakePipeline(IApplied &device) {
    if (IsCompiled()) return true; // do not wait for the effect's other passes
    auto &effect = static_cast<Effect &>(*GetParent()->GetParent());
    const std::lock_guard lock(effect.pipelinesLock_);
    if (pipeline_ || HasFailedOn(device)) return pipeline_ != nullptr;
    const uint32_t epoch = device.GetEpoch(); // read before, because a reset could be the cause of a failure
    pipeline_ = FetchOrCompile(effect, device);
    failedEpoch_ = pipeline_ ? 0 : epoch;
    if (!pipeline_) {
        LogError("[Pass::TestPipeline]Failed to comiple pipeline");
        return false;
    }
    for (const auto &source : sources_)
        if (source) std::string().swap(source->text);
    context_.reset();
    return isCompiled_ = true;
}

bool Pass::PreparePipeline(const ParamVector &params, IApplied *device) {
    if (!MakePipeline(*device)) return false;
    pipeline_->SetOrigin(static_cast<Effect &>(*GetParent()->GetParent()).GetPath(), GetShaderFiles());
    pipeline_->BindParams(params, GetSamplerTextures());
    return paramsBound_ = true;
}

void Pass::Apply(const ParamVector &params, IApplied *device) const {
    device->SetPipeline(pipeline_);
    if (renderStates_) ApplyStateBlock(renderStates_.get(), device);
    for (uint32_t unit = 0; unit < samplerStates_.size(); ++unit)
        if (samplerStates_[unit]) ApplySamplerStateBlock(unit, samplerStates_[unit].get(), device);
    pipeline_->CommitParams(params, GetSamplerTextures());
}

} // namespace kivo::fx
