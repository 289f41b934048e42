#include "engine/common/log/DebugPrintf.h"
#include "engine/common/log/LogPrint.h"
#include "engine/gles2device/GLBindings.h"
#include "engine/gles2device/GLES2Buffers.h"
#include "engine/gles2device/GLES2Device.h"
#include "engine/gles2device/GLES2Pipeline.h"
#include "engine/gles2device/GLES2RenderTarget.h"
#include "engine/gles2device/GLES2SwapChain.h"
#include "engine/gles2device/GLES2VertexFormat.h"
#include "engine/gles2device/GLThread.h"
#include "engine/rm/KVResource.h"

#include <bit>
#include <cstdarg>
#include <cstdio>

// From a draw record to OpenGL's draw calls.

namespace kivo::device {

using namespace gl;
using common::DebugPrintf;
using common::LogError;

namespace {

constexpr size_t kMostWarnings = 1000; // to remember; then they begin anew

GLenum GetMode(PrimitiveType type) {
    constexpr GLenum modes[] = {GL_POINTS, GL_LINES, GL_LINE_STRIP, GL_TRIANGLES, GL_TRIANGLE_STRIP, GL_TRIANGLE_FAN};
    return size_t(type) < std::size(modes) ? modes[size_t(type)] : GL_TRIANGLES;
}

const char *NameOr(const common::SharedString &name, const char *none) { return name.Empty() ? none : name.c_str(); }

GLsizei CountVertices(const DrawParam &param) {
    return GLsizei(GetPrimitiveVertexCount(param.primitiveType, param.primitiveCount));
}

} // namespace

// --- states

void GLES2Device::ApplyRenderState(uint32_t id, uint32_t value) {
    if (id >= fx::kRenderStateCount) return LogError("[GLES2Device::ApplyRenderState]Unknwon RenderState %d", int(id));
    states_.Set(id, value);
}

void GLES2Device::ApplySamplerState(uint32_t unit, uint32_t id, uint32_t value) {
    if (unit < units_.size() && id < fx::kSamplerStateCount) units_[unit].states[id] = value;
}

void GLES2Device::SetTexture(uint32_t unit, const std::shared_ptr<rm::KVResource> &texture) {
    if (unit >= units_.size()) return LogError("Maximum texture unit is %d", int(units_.size()));
    if (units_[unit].resource != texture) units_[unit].resource = texture;
}

bool GLES2Device::SetViewport(const Viewport &viewport) {
    states_.SetViewport(viewport);
    return true;
}

void GLES2Device::SetPipeline(const std::shared_ptr<fx::IPipeline> &pipeline) {
    if (pipeline_ != pipeline) pipeline_ = std::static_pointer_cast<GLES2Pipeline>(pipeline);
    if (pipeline_) pipeline_->Use();
}

// --- targets

void GLES2Device::DoSetRenderTarget(rm::RenderTargetImpl *target) {
    AwaitPublishedGLWork();
    if (target) {
        auto &own = static_cast<GLES2RenderTarget &>(*target);
        own.Commit();
        framebuffer_ = own.GetFramebuffer();
        states_.SetTarget(own.GetWidth(), own.GetHeight());
    } else {
        framebuffer_ = swapChain_->GetDefaultFramebuffer();
        states_.SetTarget(swapChain_->GetWidth(), swapChain_->GetHeight());
    }
}

void GLES2Device::Clear(uint32_t flags, math3d::Color32 color, float depth, uint32_t stencil) {
    BindFramebuffer(GL_FRAMEBUFFER, framebuffer_);
    states_.Clear(flags, color, depth, stencil);
}

void GLES2Device::FlushForDepthBuffer() {
    if (GetOptions().finishBeforeDepthReuse) glFlush();
}

// --- draws

void GLES2Device::Draw(const std::shared_ptr<DrawParam> &param, bool clone) {
    if (!pipeline_) return LogError("GLES can't draw with out setting shader");
    param->Prepare();
    CommitTextures();
    AwaitPublishedGLWork();
    BindFramebuffer(GL_FRAMEBUFFER, framebuffer_);
    states_.Apply();
    ApplyTextures(*param);
    DrawPrepared(*param, clone);
    if (adreno_) CountBlendedVertices(*param);
}

void GLES2Device::CommitTextures() {
    for (const GLES2Pipeline::Sampler &sampler : pipeline_->GetSamplers()) {
        if (sampler.unit >= units_.size()) continue;
        TextureUnit &unit = units_[sampler.unit];
        unit.texture =
            unit.resource ? static_cast<GLES2Texture *>(rm::As<rm::TextureImpl>(unit.resource->Commit())) : nullptr;
    }
}

void GLES2Device::ApplyTextures(const DrawParam &param) {
    for (const GLES2Pipeline::Sampler &sampler : pipeline_->GetSamplers()) {
        GLES2Texture *texture = sampler.unit < units_.size() ? units_[sampler.unit].texture : nullptr;
        if (texture)
            texture->ApplySamplerStates(sampler.unit, units_[sampler.unit].states, sampler.compare);
        else
            WarnOnce("Model %s with material %s: Texture %s index %d is not set during rendering!",
                     NameOr(param.modelName, "(null)"), NameOr(param.materialName, "null"), sampler.name.c_str(),
                     int(sampler.unit));
    }
}

// Draws come back with every frame, and what they lack comes with them.
void GLES2Device::WarnOnce(const char *format, ...) {
    char text[1024];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    if (warnings_.size() == kMostWarnings) warnings_.clear();
    if (warnings_.insert(text).second) common::LogWarning("%s", text);
}

// These drivers gather draws until they run out of memory.
void GLES2Device::CountBlendedVertices(const DrawParam &param) {
    if (!states_.Get(fx::RS_Blend)) return;
    blendedVertices_ += uint32_t(CountVertices(param));
    if (blendedVertices_ <= 10000) return;
    glFlush();
    blendedVertices_ = 0;
}

bool GLES2Device::SetupStreams(const DrawVerticeParam &param) {
    if (!param.slots || !param.format) return false;
    uint64_t supplied = 0;
    for (const GLES2VertexFormat::Attribute &attribute :
         static_cast<const GLES2VertexFormat &>(*param.format).GetAttributes()) {
        const int32_t location = pipeline_->GetAttribLocation(attribute.semantic);
        const BufferSlots::Slot &slot = param.slots->GetSlot(attribute.stream);
        if (location < 0 || !slot.impl) continue;
        const BufferHolder &buffer = *static_cast<const GLES2VertexBuffer *>(slot.impl)->GetHolder();
        // Instances are not counted from the base vertex.
        const ptrdiff_t first = attribute.instanceData ? 0 : ptrdiff_t(param.baseVertex) * slot.stride;
        supplied |= uint64_t(1) << location;
        SetAttribSource(uint32_t(location),
                        {buffer.GetName(), attribute.count, attribute.type, attribute.normalized, GLsizei(slot.stride),
                         buffer.GetBase() + first + slot.offset + attribute.offset});
    }
    EnableAttribs(supplied);
    if (const uint64_t missing = pipeline_->GetAttribMask() & ~supplied) WarnOfMissing(missing, param);
    return true;
}

void GLES2Device::WarnOfMissing(uint64_t locations, const DrawParam &param) {
    for (; locations; locations &= locations - 1) {
        const int location = std::countr_zero(locations);
        uint32_t semantic = 0;
        while (GetSemanticName(Semantic(semantic)) && pipeline_->GetAttribLocation(Semantic(semantic)) != location)
            ++semantic;
        const bool known = GetSemanticName(Semantic(semantic));
        WarnOnce("Model %s with material %s doesn't have vertex %s %d", NameOr(param.modelName, "(null)"),
                 NameOr(param.materialName, "null"), known ? "usage" : "location", known ? int(semantic) : location);
    }
}

void GLES2Device::DrawVertice(const DrawVerticeParam &param) {
    if (!SetupStreams(param)) return DebugPrintf("[GLES2Device::DrawVertice]Failed to SetupStreams.");
    glDrawArrays(GetMode(param.primitiveType), 0, CountVertices(param));
}

void GLES2Device::DrawIndice(const DrawIndiceParam &param) {
    if (!SetupStreams(param)) return DebugPrintf("[GLES2Device::DrawIndice]Failed to SetupStreams.");
    if (!param.indexImpl) return DebugPrintf("[GLES2Device::DrawIndice]Failed to SetupIndexBuffer.");
    DrawElements(param);
}

void GLES2Device::DrawCloneIndice(const DrawIndiceParam &param) {
    if (param.indexImpl) DrawElements(param);
}

void GLES2Device::DrawIndiceInstance(const DrawIndiceInstanceParam &param) {
    if (!glDrawElementsInstanced) return LogError("[GLES2Device::DrawIndiceInstance]Not support hardware instancing.");
    if (!SetupStreams(param)) return LogError("[GLES2Device::DrawIndiceInstance]Failed to SetupStreams.");
    if (!param.indexImpl) return LogError("[GLES2Device::DrawIndiceInstance]Failed to SetupIndexBuffer.");
    SetInstanceDivisors(*param.format, 1);
    DrawElements(param, param.instanceCount);
    SetInstanceDivisors(*param.format, 0);
}

void GLES2Device::SetInstanceDivisors(const IVertexFormat &format, uint32_t divisor) {
    for (const GLES2VertexFormat::Attribute &attribute :
         static_cast<const GLES2VertexFormat &>(format).GetAttributes()) {
        const int32_t location = pipeline_->GetAttribLocation(attribute.semantic);
        if (attribute.instanceData && location >= 0) SetAttribDivisor(uint32_t(location), divisor);
    }
}

void GLES2Device::DrawElements(const DrawIndiceParam &param, uint32_t instances) {
    const auto &indices = static_cast<const GLES2IndexBuffer &>(*param.indexImpl);
    const BufferHolder &buffer = *indices.GetHolder();
    const bool wide = indices.GetIndexType() == rm::IndexType::Bits32;
    const GLenum type = wide ? GL_UNSIGNED_INT : GL_UNSIGNED_SHORT;
    const std::byte *first = buffer.GetBase() + size_t(param.startIndex) * (wide ? 4 : 2);
    BindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffer.GetName());
    if (instances)
        glDrawElementsInstanced(GetMode(param.primitiveType), CountVertices(param), type, first, GLsizei(instances));
    else
        glDrawElements(GetMode(param.primitiveType), CountVertices(param), type, first);
}

} // namespace kivo::device
