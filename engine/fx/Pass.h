#pragma once

#include "engine/fx/BaseEffect.h"
#include "engine/fx/IApplied.h"
#include "engine/fx/IPipeline.h"
#include "engine/fx/ShaderSource.h"

#include <array>

namespace kivo::fx {

class DefineTemplate;
class Effect;
struct PipelineContext;

// A draw pass: render states and a pair of shaders. Its pipeline is compiled, or loaded from the pipeline cache, when
// the pass is first tested. Another thread can do this earlier with MakePipeline.
class Pass : public BaseEffect {
public:
    std::shared_ptr<BaseEffect> CreateChild() const override { return nullptr; }

    const std::shared_ptr<IPipeline> &GetPipeline() const { return pipeline_; }
    void SetPipeline(std::shared_ptr<IPipeline> pipeline);

    const std::shared_ptr<ShaderSource> &GetShaderSource(ShaderStage stage) const { return sources_[size_t(stage)]; }
    void SetShaderSource(ShaderStage stage, std::shared_ptr<ShaderSource> source) {
        sources_[size_t(stage)] = std::move(source);
    }
    // Passed to the device when the pipeline is created, and released after that.
    void SetPipelineContext(std::shared_ptr<PipelineContext> context);

    // Returns the key of this pass's pipeline in the cache, which depends on the defines of the vertex stage.
    uint64_t GetPipelineKey(const DefineTemplate &defineTemplate) const;

    // Creates the pipeline, unless it exists. False if that fails. Thread-safe: if another thread is creating it, waits
    // for the result.
    bool MakePipeline(IApplied &device);
    // Makes sure that the pass has a pipeline that is bound to the parameters. Hot path, once that is the case.
    bool TestPipeline(const ParamVector &params, IApplied *device) {
        return paramsBound_ || PreparePipeline(params, device);
    }
    // Whether the pass has its pipeline, so that testing it does not compile anything. Thread-safe.
    bool IsCompiled() const { return isCompiled_.load(std::memory_order_acquire); }
    // Whether the last test has failed, and nothing has happened since then that could change the result.
    bool HasFailedOn(const IApplied &device) const {
        return failedEpoch_.load(std::memory_order_relaxed) == device.GetEpoch();
    }
    void ClearFailure() { failedEpoch_ = 0; }
    // Sends the pipeline, states, and parameters to the device. Call only after a successful test. Hot path: runs for
    // every draw, without allocations, lookups, or locks.
    void Apply(const ParamVector &params, IApplied *device) const;

private:
    bool PreparePipeline(const ParamVector &params, IApplied *device);
    std::shared_ptr<IPipeline> FetchOrCompile(Effect &effect, IApplied &device);
    std::string GetShaderFiles() const;

    std::shared_ptr<IPipeline> pipeline_;
    std::array<std::shared_ptr<ShaderSource>, kShaderStageCount> sources_;
    std::shared_ptr<PipelineContext> context_;
    bool paramsBound_ = false;              // IPipeline::BindParams has run for the current pipeline
    std::atomic<bool> isCompiled_ = false;  // there is a pipeline
    std::atomic<uint32_t> failedEpoch_ = 0; // the device epoch in which the shaders failed, or 0
};

} // namespace kivo::fx
