/*
 * Splits the setting of uniforms between two threads. On the recording thread SendUniform makes no
 * GL call and only notes which uniform changed. When a draw is recorded, TakeUniformData packs the
 * noted values from shadow_ into the draw's data and starts an empty list. The render thread later
 * unpacks that data in CommitUniformData and sends the values.
 */
#include "engine/gles2device/GLES2PipelineWrapper.h"

#include "engine/device/RenderThread.h"
#include "engine/gles2device/UniformTypes.h"

#include <cstring>

// Data of a draw: for each changed uniform its index (4 bytes), followed by its value.

namespace kivo::device {
namespace {

constexpr size_t kIndexSize = sizeof(uint32_t);

size_t GetEntrySize(uint32_t valueSize) { return kIndexSize + valueSize; }

} // namespace

void GLES2PipelineWrapper::BindParams(const fx::ParamVector &params, const fx::SamplerTextures &samplerTextures) {
    BuildSnapshotLayout();
    GLES2Pipeline::BindParams(params, samplerTextures);
}

void GLES2PipelineWrapper::ExportParams(fx::Effect *effect) {
    BuildSnapshotLayout();
    GLES2Pipeline::ExportParams(effect);
}

void GLES2PipelineWrapper::BuildSnapshotLayout() {
    // Recorded draws still read the samplers, so run them first.
    if (std::exchange(isDrawn_, false)) FlushRenderCommands();
    // Sized before the base class runs, because SendUniform indexes it without a check.
    isChanged_.resize(uniforms_.size());
    changed_.reserve(uniforms_.size());
}

void GLES2PipelineWrapper::SendUniform(uint32_t index) {
    // A uniform that changes twice before a draw is listed once, and the draw gets its latest
    // value, since shadow_ is read only in TakeUniformData.
    if (std::exchange(isChanged_[index], true)) return;
    changed_.push_back(index);
    // A 16-byte value adds 20 bytes.
    dataSize_ += GetEntrySize(uniforms_[index].size);
}

void GLES2PipelineWrapper::TakeUniformData(std::byte *to) {
    for (const uint32_t index : changed_) {
        const Uniform &uniform = uniforms_[index];
        std::memcpy(to, &index, kIndexSize);
        std::memcpy(to + kIndexSize, shadow_.data() + uniform.offset, uniform.size);
        to += GetEntrySize(uniform.size);
        isChanged_[index] = false;
    }
    changed_.clear();
    dataSize_ = 0;
    isDrawn_ = true;
}

void GLES2PipelineWrapper::CommitUniformData(std::span<const std::byte> data) {
    if (!data.empty()) Use();
    while (!data.empty()) {
        uint32_t index;
        std::memcpy(&index, data.data(), kIndexSize);
        const Uniform &uniform = uniforms_[index];
        uniform.type->send(uniform.location, gl::GLsizei(uniform.count), data.data() + kIndexSize);
        data = data.subspan(GetEntrySize(uniform.size));
    }
}

} // namespace kivo::device
