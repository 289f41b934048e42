#pragma once

#include "engine/gles2device/GLES2Pipeline.h"

#include <span>

namespace kivo::device {

// A pipeline whose uniforms travel to the render thread with the draws: with each one those that have changed since the
// one before.
class GLES2PipelineWrapper final : public GLES2Pipeline {
public:
    using GLES2Pipeline::GLES2Pipeline;

    void BindParams(const fx::ParamVector &params, const fx::SamplerTextures &samplerTextures) override;
    void ExportParams(fx::Effect *effect) override;

    // --- The thread that records. Hot.

    size_t GetUniformDataSize() const { return dataSize_; }
    void TakeUniformData(std::byte *to);

    // --- The thread that draws. Hot.

    void CommitUniformData(std::span<const std::byte> data);

private:
    void SendUniform(uint32_t index) override;
    void BuildSnapshotLayout();

    alignas(64) std::vector<uint32_t> changed_; // indices of uniforms; away from what the render thread reads
    std::vector<uint8_t> isChanged_;            // by uniform
    size_t dataSize_ = 0;
    bool isDrawn_ = false; // since its parameters were last bound
};

} // namespace kivo::device
