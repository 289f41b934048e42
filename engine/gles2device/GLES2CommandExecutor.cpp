/*
 * Turns recorded draws into GL calls. SetTarget stores the framebuffer name, and Clear and Bind
 * bind it right before use. A draw then applies render states, pipeline, textures, and attributes,
 * and finally issues the draw call. Draws flagged as `repeat` or `clone` skip part of this and
 * rely on what the preceding draw left in the context, so the order of draws matters.
 */
#include "engine/gles2device/GLES2CommandExecutor.h"

#include "engine/gles2device/BufferStorage.h"
#include "engine/gles2device/GLBindings.h"
#include "engine/gles2device/GLES2Pipeline.h"
#include "engine/gles2device/GLES2Texture.h"
#include "engine/gles2device/GLFramebuffer.h"
#include "engine/gles2device/GLThread.h"

namespace kivo::device {

using namespace gl;

namespace {

// The effect language and the samplers use the same numbers for states, filters, and address modes.
static_assert(fx::SS_BorderColor == uint32_t(platform::gl::SamplerState::BorderColor) &&
              fx::FilterNone == uint32_t(platform::gl::Filter::None) &&
              fx::AddressBorder == uint32_t(platform::gl::Address::Border));

void BindAttributes(std::span<const GLES2Draw::Attribute> attributes) {
    uint64_t locations = 0;
    for (const GLES2Draw::Attribute &attribute : attributes) {
        // One bit per location, so locations must be below 64.
        locations |= uint64_t(1) << attribute.location;
        // For a GL buffer the base is null, so the sum is just the byte offset; for a buffer in
        // main memory the name is 0 and the sum is a real address.
        SetAttribSource(attribute.location,
                        {attribute.buffer->GetName(), attribute.count, attribute.type, attribute.normalized,
                         attribute.stride, attribute.buffer->GetBase() + attribute.offset});
    }
    EnableAttribs(locations);
}

void SetInstanceDivisors(std::span<const GLES2Draw::Attribute> attributes, uint32_t divisor) {
    for (const GLES2Draw::Attribute &attribute : attributes)
        if (attribute.perInstance) SetAttribDivisor(attribute.location, divisor);
}

void DrawElements(const GLES2Draw &draw) {
    const GLenum type = draw.wideIndices ? GL_UNSIGNED_INT : GL_UNSIGNED_SHORT;
    // A byte position: startIndex 6 gives 12 with 16-bit indices and 24 with 32-bit ones. Where
    // size_t has 64 bits, the cast keeps large products from wrapping.
    const std::byte *first = draw.indices->GetBase() + size_t(draw.startIndex) * (draw.wideIndices ? 4 : 2);
    BindBuffer(GL_ELEMENT_ARRAY_BUFFER, draw.indices->GetName());
    if (!draw.instances) return glDrawElements(draw.mode, GLsizei(draw.count), type, first);
    SetInstanceDivisors(draw.attributes, 1);
    glDrawElementsInstanced(draw.mode, GLsizei(draw.count), type, first, GLsizei(draw.instances));
    // Back to 0, so that later draws without instances read these locations per vertex again.
    // Those draws do not set divisors themselves.
    SetInstanceDivisors(draw.attributes, 0);
}

} // namespace

void GLES2CommandExecutor::Reset(const Driver &driver) {
    // framebuffer_ is not touched here, so a new windowFramebuffer takes effect with the next
    // SetTarget.
    driver_ = driver;
    UseProgram(0);
    states_.Invalidate();
    samplers_.Create(driver.units);
}

void GLES2CommandExecutor::SetTarget(GLFramebuffer *framebuffer, uint32_t width, uint32_t height) {
    AwaitPublishedGLWork();
    if (framebuffer) framebuffer->Commit();
    framebuffer_ = framebuffer ? framebuffer->GetName() : driver_.windowFramebuffer;
    states_.SetTarget(width, height);
}

void GLES2CommandExecutor::Clear(uint32_t flags, math3d::Color32 color, float depth, uint32_t stencil) {
    // glClear acts on the bound framebuffer, which may not be the current target, as SetTarget
    // only stores the name.
    BindFramebuffer(GL_FRAMEBUFFER, framebuffer_);
    states_.Clear(flags, color, depth, stencil);
}

void GLES2CommandExecutor::Bind(const GLES2Draw &draw) {
    AwaitPublishedGLWork();
    BindFramebuffer(GL_FRAMEBUFFER, framebuffer_);
    states_.Apply();
    draw.pipeline->Use();
    ApplyTextures(draw);
    // A clone keeps the attribute sources and enabled locations of the draw before it, so both
    // must use the same ones.
    if (!draw.clone) BindAttributes(draw.attributes);
}

void GLES2CommandExecutor::Draw(const GLES2Draw &draw) {
    // A repeat is only valid directly after a draw with the same target, states, pipeline,
    // textures, and attributes. The index buffer is still bound for each indexed draw.
    if (!draw.repeat) Bind(draw);
    if (draw.indices)
        DrawElements(draw);
    else
        glDrawArrays(draw.mode, 0, GLsizei(draw.count));
    if (driver_.gathersBlendedDraws && states_.Get(fx::RS_Blend)) blendedVertices_.Add(draw.count);
}

void GLES2CommandExecutor::ApplyTextures(const GLES2Draw &draw) {
    // Textures and samplers are matched by position, so the draw must not list more textures than
    // the pipeline has samplers. A null texture still takes its place in the list.
    const GLES2Pipeline::Sampler *sampler = draw.pipeline->GetSamplers().data();
    for (const GLES2Texture *texture : draw.textures) {
        // If the texture has another type than the sampler, bind 0. Otherwise OpenGL would read the unit's old texture
        // of the sampler's type.
        const bool fits = texture && texture->GetTarget() == sampler->target;
        BindTexture(sampler->unit, sampler->target, fits ? texture->GetName() : 0);
        samplers_.Apply(sampler->unit, {sampler->compare, texture && texture->IsTopLevelView()});
        ++sampler;
    }
}

} // namespace kivo::device
