#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

namespace kivo::fx {

class IPipeline;
struct PipelineContext;
struct ShaderSource;

// The device as effects see it. Pipelines are also made on the loader thread; everything else runs on the thread that
// draws.
class IApplied {
public:
    virtual ~IApplied() = default;

    // Store a state's current value (States.h); the device logs and ignores ids and units that it does not have. Hot.
    virtual void ApplyRenderState(uint32_t id, uint32_t value) = 0;
    virtual void ApplySamplerState(uint32_t sampler, uint32_t id, uint32_t value) = 0;

    // Null when the device refuses the bytes (IPipeline::ToBinary of the same back end), or when a stage does not
    // compile. Either source and the context may be null.
    virtual std::shared_ptr<IPipeline> LoadPipeline(const char *data, uint32_t size, PipelineContext *context) = 0;
    virtual std::shared_ptr<IPipeline> CompilePipeline(const std::shared_ptr<ShaderSource> &vertex,
                                                       const std::shared_ptr<ShaderSource> &pixel,
                                                       PipelineContext *context) = 0;

    // Current for the draws that follow; the device keeps a reference until the next call.
    virtual void SetPipeline(const std::shared_ptr<IPipeline> &pipeline) = 0;

    // Names the time between two resets of this device. Never 0, and no other device has had the number. Any thread.
    uint32_t GetEpoch() const { return epoch_.load(std::memory_order_relaxed); }

protected:
    void BeginEpoch() { epoch_.store(++s_lastEpoch, std::memory_order_relaxed); }

private:
    static inline std::atomic<uint32_t> s_lastEpoch = 0;
    std::atomic<uint32_t> epoch_ = ++s_lastEpoch;
};

} // namespace kivo::fx
