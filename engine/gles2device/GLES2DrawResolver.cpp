#include "engine/gles2device/GLES2DrawResolver.h"

#include "engine/common/log/DebugPrintf.h"
#include "engine/common/log/LogPrint.h"
#include "engine/gles2device/GLES2Buffers.h"
#include "engine/gles2device/GLES2Pipeline.h"
#include "engine/gles2device/GLES2Texture.h"
#include "engine/gles2device/GLES2VertexFormat.h"
#include "engine/rm/KVResource.h"

#include <bit>

namespace kivo::device {

using namespace gl;
using common::DebugPrintf;
using common::LogError;

namespace {

GLenum GetMode(PrimitiveType type) {
    constexpr GLenum modes[] = {GL_POINTS, GL_LINES, GL_LINE_STRIP, GL_TRIANGLES, GL_TRIANGLE_STRIP, GL_TRIANGLE_FAN};
    return size_t(type) < std::size(modes) ? modes[size_t(type)] : GL_TRIANGLES;
}

// Null if there is no resource, or if it has another type.
template <class Impl>
Impl *Commit(const std::shared_ptr<rm::KVResource> &resource) {
    return resource ? rm::As<Impl>(resource->Commit()) : nullptr;
}

bool SetupIndexBuffer(const DrawIndiceParam &param, GLES2Draw &out) {
    const auto *indices = Commit<GLES2IndexBuffer>(param.indexBuffer);
    if (!indices) return false;
    out.indices = indices->GetStorage();
    out.wideIndices = indices->GetIndexType() == rm::IndexType::Bits32;
    out.startIndex = param.startIndex;
    return true;
}

bool Skip(const char *reason) {
    DebugPrintf("%s", reason);
    return false;
}

bool Refuse(const char *reason) {
    LogError("%s", reason);
    return false;
}

} // namespace

bool GLES2DrawResolver::SetTexture(uint32_t unit, const std::shared_ptr<rm::KVResource> &texture) {
    if (unit >= units_.size()) {
        LogError("Maximum texture unit is %d", int(units_.size()));
        return false;
    }
    if (units_[unit] == texture) return false;
    units_[unit] = texture;
    return true;
}

bool GLES2DrawResolver::Resolve(const DrawParam &param, bool clone, GLES2Pipeline &pipeline, GLES2Draw &out) {
    out.pipeline = &pipeline;
    out.mode = uint16_t(GetMode(param.primitiveType));
    out.count = GetPrimitiveVertexCount(param.primitiveType, param.primitiveCount);
    SetupTextures(param, out);
    switch (param.GetTypeId()) {
    case DrawIndiceParam::kTypeId:
        out.clone = clone;
        return ResolveIndexed(static_cast<const DrawIndiceParam &>(param), out);
    case DrawVerticeParam::kTypeId:
        return SetupStreams(static_cast<const DrawVerticeParam &>(param), out) ||
               Skip("[GLES2Device::DrawVertice]Failed to SetupStreams.");
    case DrawIndiceInstanceParam::kTypeId:
        return ResolveInstanced(static_cast<const DrawIndiceInstanceParam &>(param), out);
    default:
        return false;
    }
}

bool GLES2DrawResolver::Repeat(const DrawParam &param, GLES2Draw &draw) {
    if (param.GetTypeId() != DrawIndiceParam::kTypeId) return false;
    const auto &indexed = static_cast<const DrawIndiceParam &>(param);
    const auto *indices = Commit<GLES2IndexBuffer>(indexed.indexBuffer);
    if (!indices || indices->GetStorage() != draw.indices) return false;
    draw.mode = uint16_t(GetMode(param.primitiveType));
    draw.count = GetPrimitiveVertexCount(param.primitiveType, param.primitiveCount);
    draw.startIndex = indexed.startIndex;
    return draw.clone = draw.repeat = true;
}

bool GLES2DrawResolver::ResolveIndexed(const DrawIndiceParam &param, GLES2Draw &out) {
    if (!out.clone && !SetupStreams(param, out)) return Skip("[GLES2Device::DrawIndice]Failed to SetupStreams.");
    return SetupIndexBuffer(param, out) || Skip("[GLES2Device::DrawIndice]Failed to SetupIndexBuffer.");
}

bool GLES2DrawResolver::ResolveInstanced(const DrawIndiceInstanceParam &param, GLES2Draw &out) {
    out.instances = param.instanceCount;
    if (!out.instances) return Skip("[KivoDevice::Draw]Invalid DrawIndiceInstanceParam");
    if (!glDrawElementsInstanced) return Refuse("[GLES2Device::DrawIndiceInstance]Not support hardware instancing.");
    if (!SetupStreams(param, out)) return Refuse("[GLES2Device::DrawIndiceInstance]Failed to SetupStreams.");
    return SetupIndexBuffer(param, out) || Refuse("[GLES2Device::DrawIndiceInstance]Failed to SetupIndexBuffer.");
}

bool GLES2DrawResolver::SetupStreams(const DrawVerticeParam &param, GLES2Draw &out) {
    if (!param.slots || !param.format) return false;
    std::array<const GLES2VertexBuffer *, kStreamCount> buffers{};
    uint64_t supplied = 0;
    size_t count = 0;
    for (const GLES2VertexFormat::Attribute &attribute :
         static_cast<const GLES2VertexFormat &>(*param.format).GetAttributes()) {
        const int32_t location = out.pipeline->GetAttribLocation(attribute.semantic);
        if (location < 0) continue;
        const BufferSlots::Slot &slot = param.slots->GetSlot(attribute.stream);
        const GLES2VertexBuffer *&buffer = buffers[attribute.stream];
        if (!buffer && !(buffer = Commit<GLES2VertexBuffer>(slot.buffer))) continue;
        // The base vertex does not apply to instance data.
        const ptrdiff_t first = attribute.instanceData ? 0 : ptrdiff_t(param.baseVertex) * slot.stride;
        supplied |= uint64_t(1) << location;
        attributes_[count++] = {.buffer = buffer->GetStorage(),
                                .offset = first + slot.offset + attribute.offset,
                                .stride = uint16_t(slot.stride),
                                .type = uint16_t(attribute.type),
                                .location = uint8_t(location),
                                .count = uint8_t(attribute.count),
                                .normalized = attribute.normalized,
                                .perInstance = attribute.instanceData && out.instances};
    }
    out.attributes = {attributes_.data(), count};
    if (const uint64_t missing = out.pipeline->GetAttribMask() & ~supplied)
        LogMissingInputs(missing, *out.pipeline, param);
    return true;
}

void GLES2DrawResolver::SetupTextures(const DrawParam &param, GLES2Draw &out) {
    textures_.clear();
    for (const GLES2Pipeline::Sampler &sampler : out.pipeline->GetSamplers()) {
        const bool isThere = sampler.unit < units_.size() && !sampler.isUnbound;
        textures_.push_back(isThere ? Commit<GLES2Texture>(units_[sampler.unit]) : nullptr);
        if (!textures_.back() && !sampler.isUnbound)
            missingInputs_.LogMissingTexture(param, sampler.name, sampler.unit);
    }
    out.textures = textures_;
}

void GLES2DrawResolver::LogMissingInputs(uint64_t locations, const GLES2Pipeline &pipeline, const DrawParam &param) {
    for (; locations; locations &= locations - 1) {
        const int location = std::countr_zero(locations);
        uint32_t semantic = 0;
        while (GetSemanticName(Semantic(semantic)) && pipeline.GetAttribLocation(Semantic(semantic)) != location)
            ++semantic;
        const bool known = GetSemanticName(Semantic(semantic));
        missingInputs_.LogMissingVertexInput(param, known ? "usage" : "location",
                                             known ? semantic : uint32_t(location));
    }
}

} // namespace kivo::device
