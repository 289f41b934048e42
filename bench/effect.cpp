// Applying a pass of an effect, as every draw call does, compared with only the calls that this makes.

#include "engine/fx/Effect.h"
#include "engine/fx/IApplied.h"
#include "engine/fx/Pass.h"

#include <benchmark/benchmark.h>

namespace {

using namespace kivo::fx;

// Reads every parameter, as a back end does before it uploads the value.
class NullPipeline : public IPipeline {
public:
    void BindParams(const ParamVector &, const SamplerTextures &) override {}
    void CommitParams(const ParamVector &params, const SamplerTextures &) override {
        for (const auto &param : params) benchmark::DoNotOptimize(param->GetData().get());
    }
    void ExportParams(Effect *) override {}
    std::shared_ptr<char> ToBinary(uint32_t *) override { return nullptr; }
};

// Stands in for the graphics device and gives each state to DoNotOptimize, so that the arguments
// must really be computed. CompilePipeline hands out a NullPipeline, so parameters have somewhere
// to go.
class NullDevice : public IApplied {
public:
    void ApplyRenderState(uint32_t id, uint32_t value) override { benchmark::DoNotOptimize(id + value); }
    void ApplySamplerState(uint32_t, uint32_t id, uint32_t value) override { benchmark::DoNotOptimize(id + value); }
    std::shared_ptr<IPipeline> LoadPipeline(const char *, uint32_t, PipelineContext *) override { return nullptr; }
    std::shared_ptr<IPipeline> CompilePipeline(const std::shared_ptr<ShaderSource> &,
                                               const std::shared_ptr<ShaderSource> &, PipelineContext *) override {
        return std::make_shared<NullPipeline>();
    }
    // Storing the shared pointer costs a reference count update, and both benchmarks pay for it.
    void SetPipeline(const std::shared_ptr<IPipeline> &pipeline) override { pipeline_ = pipeline; }

private:
    std::shared_ptr<IPipeline> pipeline_;
};

// Six render states here and five sampler states below. BareCalls repeats these counts as plain
// numbers, so a change to a mask has to be made there too.
constexpr uint64_t kDepthAndBlend =
    1 << RS_ZTest | 1 << RS_ZFunc | 1 << RS_ZWritable | 1 << RS_Blend | 1 << RS_BlendSrcFactor | 1 << RS_BlendDstFactor;
constexpr uint64_t kFilterAndAddress =
    1 << SS_MinFilter | 1 << SS_MagFilter | 1 << SS_MipFilter | 1 << SS_AddressU | 1 << SS_AddressV;
constexpr int kParams = 8, kSamplers = 2;

void ApplyPass(benchmark::State &state) {
    Effect effect;
    for (int i = 0; i < kParams; ++i) {
        auto param = std::make_shared<Param>("param" + std::to_string(i));
        param->SetType(ParamType::Float, 4, 4);
        effect.AddParam(param);
    }
    // Creates a child with one child of its own. This grandchild is the pass that is then
    // addressed as (1, 1).
    effect.NewChild()->NewChild();
    Pass *pass = effect.GetPass(1, 1);
    pass->SetRenderStateMask(kDepthAndBlend);
    for (int unit = 0; unit < kSamplers; ++unit) pass->SetSamplerStateMask(unit, kFilterAndAddress);
    NullDevice device;
    for (auto _ : state) effect.ApplyPass(1, 1, &device);
}
BENCHMARK(ApplyPass);

// Makes 17 calls on the device per iteration, one for the pipeline, 6 for render states and 2
// times 5 for samplers, and then commits the parameters.
void BareCalls(benchmark::State &state) {
    NullDevice concrete;
    IApplied *device = &concrete;
    std::shared_ptr<IPipeline> pipeline = std::make_shared<NullPipeline>();
    // Copies one shared pointer eight times, so all entries read the same Param, while ApplyPass
    // has eight separate ones.
    ParamVector params(kParams, std::make_shared<Param>("param"));
    SamplerTextures textures;
    for (auto _ : state) {
        // Hides the concrete type from the compiler. Otherwise it could resolve the virtual calls
        // and inline them away.
        benchmark::DoNotOptimize(device);
        device->SetPipeline(pipeline);
        for (uint32_t id = 0; id < 6; ++id) device->ApplyRenderState(id, 0);
        for (uint32_t unit = 0; unit < kSamplers; ++unit)
            for (uint32_t id = 0; id < 5; ++id) device->ApplySamplerState(unit, id, 0);
        pipeline->CommitParams(params, textures);
    }
}
BENCHMARK(BareCalls);

} // namespace
