/*
 * Builds the tree of techniques and passes, holds the parameters that the passes share, and drives
 * the passes. CreateChild fixes the type of each level: a child of an effect is a Technique, and
 * its child is a Pass, which the cast in GetPass relies on. Before a draw, ApplyPass checks the
 * numbers, has the pass test its pipeline, and applies it with the shared parameters.
 * RestoreDefines has to run before a shader of a loaded effect is compiled.
 */
#include "engine/fx/Effect.h"

#include "engine/fx/EffectCompiler.h"
#include "engine/fx/Pass.h"

namespace kivo::fx {

std::shared_ptr<BaseEffect> Technique::CreateChild() const { return std::make_shared<Pass>(); }
std::shared_ptr<BaseEffect> Effect::CreateChild() const { return std::make_shared<Technique>(); }

std::shared_ptr<Effect> Effect::FromPipeline(std::shared_ptr<IPipeline> pipeline) {
    auto effect = std::make_shared<Effect>();
    // Adds the technique and then its pass, so both get the number 1.
    effect->NewChild()->NewChild();
    effect->GetPass(1, 1)->SetPipeline(pipeline);
    pipeline->ExportParams(effect.get());
    return effect;
}

size_t Effect::GetMemorySize() const {
    size_t size = sizeof(Effect) + path_.capacity();
    for (const auto &param : params_) size += param->GetMemorySize();
    return size;
}

uint32_t Effect::AddParam(std::shared_ptr<Param> param) {
    params_.push_back(std::move(param));
    return GetParamCount();
}

uint32_t Effect::FindParam(std::string_view name) const {
    // With equal names, the parameter that was added first wins. A match at index 0 returns 1.
    for (uint32_t i = 0; i < params_.size(); ++i)
        if (params_[i]->GetName() == name) return i + 1;
    return 0;
}

uint32_t Effect::FindParamBySemantic(std::string_view semantic) const {
    for (uint32_t i = 0; i < params_.size(); ++i)
        if (params_[i]->GetSemantic() == semantic) return i + 1;
    return 0;
}

void Effect::ResetTextureParams() {
    for (const auto &param : params_)
        if (param->GetType() == ParamType::Texture) param->SetType(ParamType::Texture, 0, 0);
}

Pass *Effect::GetPass(uint32_t technique, uint32_t pass) const {
    return static_cast<Pass *>(GetChild(technique)->GetChild(pass).get());
}

bool Effect::FindPassIndex(const Pass *pass, uint32_t *technique, uint32_t *passNumber) const {
    for (uint32_t t = 1; t <= GetChildCount(); ++t) {
        for (uint32_t p = 1; p <= GetPassCount(t); ++p) {
            if (GetPass(t, p) != pass) continue;
            *technique = t;
            *passNumber = p;
            return true;
        }
    }
    return false;
}

bool Effect::ApplyPass(uint32_t technique, uint32_t pass, IApplied *device) {
    // The subtraction is unsigned, so 0 becomes 4294967295, and one comparison rejects both 0 and
    // numbers that are too large. The technique comes first, because GetPassCount needs one that
    // exists.
    if (technique - 1 >= GetChildCount() || pass - 1 >= GetPassCount(technique)) return false;
    Pass *applied = GetPass(technique, pass);
    if (applied->HasFailedOn(*device) || !applied->TestPipeline(params_, device)) return false;
    applied->Apply(params_, device);
    return true;
}

void Effect::RepeatPass(const Pass &pass, std::span<const uint32_t> numbers) const {
    pass.GetPipeline()->CommitChangedParams(params_, pass.GetSamplerTextures(), numbers);
}

template <class Action>
void Effect::ForEachPass(Action action) const {
    for (uint32_t t = 1; t <= GetChildCount(); ++t)
        for (uint32_t p = 1; p <= GetPassCount(t); ++p) action(GetPass(t, p));
}

void Effect::RestoreDefines() {
    if (!compiler_) return;
    // Must come before the reset, which also makes later calls return at once. The source is read
    // again here, so isTruncated_ takes the result of this run.
    std::shared_ptr<DefineMap> defines = compiler_->DeriveDefines(&isTruncated_);
    compiler_.reset();
    ForEachPass([&](Pass *pass) {
        for (ShaderStage stage : {ShaderStage::Vertex, ShaderStage::Pixel})
            if (const auto &source = pass->GetShaderSource(stage)) source->defines = defines;
    });
}

bool Effect::IsCompiled(uint32_t technique) const {
    // Counts down and stops at the first pass that is not compiled. If the second of three passes
    // is missing, the loop ends at 2 and the result is false. A technique without passes counts as
    // compiled.
    uint32_t pass = GetPassCount(technique);
    while (pass && GetPass(technique, pass)->IsCompiled()) --pass;
    return !pass;
}

void Effect::MakePipelines(IApplied &device, uint32_t technique) {
    for (uint32_t pass = 1; pass <= GetPassCount(technique); ++pass) GetPass(technique, pass)->MakePipeline(device);
}

void Effect::MakePipelines(IApplied &device) {
    for (uint32_t technique = 1; technique <= GetChildCount(); ++technique) MakePipelines(device, technique);
}

void Effect::TestPipelines(IApplied *device) {
    ForEachPass([&](Pass *pass) {
        // Otherwise ApplyPass would go on refusing a pass that failed before.
        pass->ClearFailure();
        pass->TestPipeline(params_, device);
    });
}

void Effect::SetPipelineContext(const std::shared_ptr<PipelineContext> &context) {
    ForEachPass([&](Pass *pass) { pass->SetPipelineContext(context); });
}

void Effect::SetPipelineContextAndTest(IApplied *device, const std::shared_ptr<PipelineContext> &context) {
    ForEachPass([&](Pass *pass) {
        pass->SetPipelineContext(context);
        pass->TestPipeline(params_, device);
    });
}

} // namespace kivo::fx
