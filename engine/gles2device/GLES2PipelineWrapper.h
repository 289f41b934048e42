#pragma once

#include "engine/gles2device/GLES2Pipeline.h"

#include <span>

namespace kivo::device {

// A pipeline that sends its uniforms to the render thread along with the draws. Each draw includes the uniforms that
// have changed since the previous one.
class GLES2PipelineWrapper final : public GLES2Pipeline {
public:
    using GLES2Pipeline::GLES2Pipeline;

    void BindParams(const fx::ParamVector &params, const fx::SamplerTextures &samplerTextures) override;
    void ExportParams(fx::Effect *effect) override;

    // --- Recording thread. Hot path.

    size_t GetUniformDataSize() const { return dataSize_; }
    void TakeUniformData(std::byte *to);

    // --- Render thread. Hot path.

    void CommitUniformData(std::span<const std::byte> data);

private:
    void SendUniform(uint32_t index) override;
    void BuildSnapshotLayout();

    // Indices of uniforms. Aligned, to keep them apart from data that the render thread reads.
    alignas(64) std::vector<uint32_t> changed_;
    std::vector<uint8_t> isChanged_; // indexed by uniform
    size_t dataSize_ = 0;
    bool isDrawn_ = false; // whether it was drawn since its parameters were bound
};

} // namespace kivo::device
