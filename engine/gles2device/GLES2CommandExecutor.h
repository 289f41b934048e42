#pragma once

#include "engine/gl/MobileDevices.h"
#include "engine/gles2device/GLES2Draw.h"
#include "engine/gles2device/RenderStates.h"
#include "platform/gl/SamplerSet.h"

namespace kivo::device {

class GLES2RenderSurface;
class GLES2Texture;
class GLFramebuffer;

// The sampler states of a texture unit, indexed by fx::SamplerStateId.
using platform::gl::SamplerStates;

// Makes the GL calls for clears, draws, and copies, and keeps track of the main context's states. Used by the render
// thread. Does not access the device or the locks of its resources, and keeps no pointers between calls.
class GLES2CommandExecutor {
public:
    static constexpr uint32_t kMaxUnits = 64;

    struct Driver {
        gl::GLuint windowFramebuffer = 0;
        bool gathersBlendedDraws = false; // see gl::GathersBlendedDraws
        uint32_t units = 0;               // number of texture units
    };

    // Call if the state of the context is unknown.
    void Reset(const Driver &driver);

    // `framebuffer` is null for the window. Resets viewport and scissor to the whole target.
    void SetTarget(GLFramebuffer *framebuffer, uint32_t width, uint32_t height);
    RenderStates &GetRenderStates() { return states_; }
    void SetSamplerStates(uint32_t unit, const SamplerStates &states) { samplers_.Set(unit, states); }

    void Clear(uint32_t flags, math3d::Color32 color, float depth, uint32_t stencil);
    // The pipeline's uniforms must be up to date. Hot path.
    void Draw(const GLES2Draw &draw);
    void CopyTargetToTexture(const TargetCopy &copy, const GLES2Texture &texture);
    void CopyTargetToSurface(const GLES2RenderSurface &surface);
    // Reads the first color attachment as A8B8G8R8, with the bottom row first. `pixels` must have the same size.
    bool Read(GLFramebuffer &framebuffer, image::SurfaceData &pixels);

private:
    void Bind(const GLES2Draw &draw);
    void ApplyTextures(const GLES2Draw &draw);

    Driver driver_;
    gl::GLuint framebuffer_ = 0; // current render target
    gl::BlendedVertices blendedVertices_;
    RenderStates states_;
    platform::gl::SamplerSet samplers_;
};

} // namespace kivo::device
