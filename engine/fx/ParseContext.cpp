/*
 * Carries the state of reading one effect. A stack of scopes collects render and sampler states; a
 * child scope starts with those of its parent, and ApplyScope writes the top scope to its object.
 * Shaders come from a ready pipeline, the shader cache, or the opener, in this order. Both caches
 * need the define template that the constructor fetches.
 */
#include "engine/fx/ParseContext.h"

#include "engine/common/log/LineText.h"
#include "engine/fx/DefineTemplate.h"
#include "engine/fx/Effect.h"
#include "engine/fx/EffectFactory.h"
#include "engine/fx/IncludeOpener.h"
#include "engine/fx/Pass.h"

namespace kivo::fx {

ParseContext::ParseContext(Effect &effect, const std::string &path, std::shared_ptr<IncludeOpener> opener,
                           std::shared_ptr<DefineMap> defines, IApplied *device, PipelineContext *pipelineContext)
    : effect_(effect), scopes_{{&effect}}, opener_(std::move(opener)), defines_(std::move(defines)), device_(device),
      pipelineContext_(pipelineContext) {
    EffectFactory &factory = EffectFactory::Instance();
    // With no behavior flags there is no template, and both cache functions then give up early.
    if (factory.behavior) defineTemplate_ = factory.GetDefineTemplate(path, opener_);
    // LoadShader later resolves shader file names against this path.
    effect_.SetPath(path.c_str());
    if (defineTemplate_) effect_.SetCheckCode(defineTemplate_->GetCheckCode());
}

ParseContext::~ParseContext() = default;

void ParseContext::Error(const SourcePosition &position, const char *format, ...) {
    ++errorCount_;
    va_list arguments;
    va_start(arguments, format);
    LogErrorAt(position, common::LineText(format, arguments).CStr());
    va_end(arguments);
}

BaseEffect *ParseContext::PushChildScope() {
    // A copy, so that states set in the child do not reach the parent.
    StateScope scope = scopes_.back();
    scope.target = scope.target->NewChild().get();
    scopes_.push_back(std::move(scope));
    return CurrentObject();
}

void ParseContext::ApplyScope() {
    const StateScope &scope = scopes_.back();
    if (scope.renderMask) scope.target->SetRenderStateMask(scope.renderMask);
    // Only states with their mask bit set are written. Inherited ones are included, because the
    // copied scope has their bits.
    for (uint32_t id = 0; id < kRenderStateCount; ++id)
        if (HasStateId(scope.renderMask, id)) scope.target->SetRenderStateValue(id, scope.renderValues[id]);
    for (uint32_t unit = 0; unit < scope.samplers.size(); ++unit) {
        const SamplerStateRecord &sampler = scope.samplers[unit];
        if (sampler.mask) scope.target->SetSamplerStateMask(unit, sampler.mask);
        for (uint32_t id = 0; id < kSamplerStateCount; ++id)
            if (HasStateId(sampler.mask, id)) scope.target->SetSamplerStateValue(unit, id, sampler.values[id]);
    }
}

void ParseContext::SetRenderState(uint32_t id, uint32_t value) {
    StateScope &scope = scopes_.back();
    // The id must be below 64, or the shift is undefined. CompatibilityState values start at 64,
    // so they have to be translated into real state ids before this call.
    scope.renderMask |= uint64_t(1) << id;
    scope.renderValues[id] = value;
}

void ParseContext::SetSamplerState(uint32_t unit, uint32_t id, uint32_t value) {
    std::vector<SamplerStateRecord> &samplers = scopes_.back().samplers;
    // Setting unit 3 first makes four records. ApplyScope passes over units whose mask is still 0.
    if (unit >= samplers.size()) samplers.resize(unit + 1);
    samplers[unit].mask |= uint64_t(1) << id;
    samplers[unit].values[id] = value;
}

bool ParseContext::LoadShader(ShaderStage stage, std::string fileName, std::string profile, std::string entryPoint) {
    auto *pass = dynamic_cast<Pass *>(CurrentObject());
    if (!pass) return false;
    auto source = std::make_shared<ShaderSource>();
    source->fileName = std::move(fileName);
    source->profile = std::move(profile);
    source->entryPoint = std::move(entryPoint);
    source->defines = defines_;
    pass->SetShaderSource(stage, source);
    // A pass with a pipeline needs no shader text, so LoadCachedPipeline saves reading files only
    // if it runs before this.
    if (pass->GetPipeline() || ReadCachedShader(*pass, stage, source.get())) return true;
    return ReadShaderFile(*opener_, effect_.GetPath(), *source);
}

bool ParseContext::ReadCachedShader(const Pass &pass, ShaderStage stage, ShaderSource *source) const {
    EffectFactory &factory = EffectFactory::Instance();
    uint32_t technique, passNumber;
    // The order matters: the template is tested before it is dereferenced, and FindPassIndex fills
    // in the two numbers that the fetch uses.
    return defineTemplate_ && factory.behavior & CacheReadShader &&
           effect_.FindPassIndex(&pass, &technique, &passNumber) &&
           factory.FetchShaderSource(effect_.GetPath(), *defineTemplate_, defines_.get(), technique, passNumber, stage,
                                     effect_.GetCheckCode(), &source->locatedPath, &source->text);
}

void ParseContext::LoadCachedPipeline() {
    EffectFactory &factory = EffectFactory::Instance();
    auto *pass = dynamic_cast<Pass *>(CurrentObject());
    uint32_t technique, passNumber;
    if (!pass || !defineTemplate_ || !device_ || !(factory.behavior & CacheReadPipeline) ||
        !effect_.FindPassIndex(pass, &technique, &passNumber))
        return;
    std::shared_ptr<IPipeline> pipeline = factory.FetchPipeline(effect_.GetPath(), *defineTemplate_, defines_.get(),
                                                                technique, passNumber, device_, pipelineContext_);
    // A pipeline with another check code is dropped without an error. The pass then has none, and
    // LoadShader goes on to the shader text.
    if (pipeline && pipeline->GetCheckCode() == effect_.GetCheckCode()) pass->SetPipeline(std::move(pipeline));
}

} // namespace kivo::fx
