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

// One drawing step: states and a pair of shaders. Its pipeline is made from the sources, or fetched from the pipeline
// cache, when it is first tested, unless another thread has made it ahead of that.
class Pass : public BaseEffect {
public:
    std::shared_ptr<BaseEffect> CreateChild() const override { return nullptr; }

    const std::shared_ptr<IPipeline> &GetPipeline() const { return pipeline_; }
    void SetPipeline(std::shared_ptr<IPipeline> pipeline);

    const std::shared_ptr<ShaderSource> &GetShaderSource(ShaderStage stage) const { return sources_[size_t(stage)]; }
    void SetShaderSource(ShaderStage stage, std::shared_ptr<ShaderSource> source) {
        sources_[size_t(stage)] = std::move(source);
    }
    // Handed to the device when the pipeline is made, and released then.
    void SetPipelineContext(std::shared_ptr<PipelineContext> context);

    // The variant key that names this pass's pipeline in the cache: that of the vertex stage's defines.
    uint64_t GetPipelineKey(const DefineTemplate &defineTemplate) const;

    // Any thread: makes the pipeline, if there is none yet. False when it can't be made. Whoever asks while another
    // thread makes it waits for that.
    bool MakePipeline(IApplied &device);
    // Makes sure that the pass has a pipeline, bound to the parameters. Hot once it has one.
    bool TestPipeline(const ParamVector &params, IApplied *device) {
        return paramsBound_ || PreparePipeline(params, device);
    }
    // Testing it takes no compiler. Any thread.
    bool IsCompiled() const { return isCompiled_.load(std::memory_order_acquire); }
    // The last test has failed, and nothing has happened since that could give the next one another end.
    bool HasFailedOn(const IApplied &device) const {
        return failedEpoch_.load(std::memory_order_relaxed) == device.GetEpoch();
    }
    void ForgetFailure() { failedEpoch_ = 0; }
    // Sends pipeline, states and parameters to the device, after a successful test. Hot: runs for every draw, without
    // allocation, look-up or lock.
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
    std::atomic<uint32_t> failedEpoch_ = 0; // of the device that has refused the shaders; 0: none has
};

} // namespace kivo::fx
