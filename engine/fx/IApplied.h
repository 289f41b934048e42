#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

namespace kivo::fx {

class IPipeline;
struct PipelineContext;
struct ShaderSource;

// The interface of the device for effects. Pipelines can also be created on the loader thread. All other functions run
// on the rendering thread.
class IApplied {
public:
    virtual ~IApplied() = default;

    // Set the current value of a state, see States.h. The device logs and ignores unknown ids and units. Hot path.
    virtual void ApplyRenderState(uint32_t id, uint32_t value) = 0;
    virtual void ApplySamplerState(uint32_t sampler, uint32_t id, uint32_t value) = 0;

    // Returns null if the device rejects the data (from IPipeline::ToBinary of the same back end), or if a stage cannot
    // be compiled. The sources and the context may be null.
    virtual std::shared_ptr<IPipeline> LoadPipeline(const char *data, uint32_t size, PipelineContext *context) = 0;
    virtual std::shared_ptr<IPipeline> CompilePipeline(const std::shared_ptr<ShaderSource> &vertex,
                                                       const std::shared_ptr<ShaderSource> &pixel,
                                                       PipelineContext *context) = 0;

    // Sets the pipeline for the following draws. The device keeps a reference until the next call.
    virtual void SetPipeline(const std::shared_ptr<IPipeline> &pipeline) = 0;

    // Identifies the time between two resets of this device. Never 0, and different for each device. Thread-safe.
    uint32_t GetEpoch() const { return epoch_.load(std::memory_order_relaxed); }

protected:
    void BeginEpoch() { epoch_.store(++s_lastEpoch, std::memory_order_relaxed); }

private:
    static inline std::atomic<uint32_t> s_lastEpoch = 0;
    std::atomic<uint32_t> epoch_ = ++s_lastEpoch;
};

} // namespace kivo::fx
