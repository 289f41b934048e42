#pragma once

#include "engine/gl/MobileDevices.h"
#include "engine/gles2device/GLES2Draw.h"
#include "engine/gles2device/RenderStates.h"
#include "platform/gl/SamplerSet.h"

namespace kivo::device {

class GLES2RenderSurface;
class GLES2Texture;
class GLFramebuffer;

// The values of a texture unit, by fx::SamplerStateId.
using platform::gl::SamplerStates;

// Makes the OpenGL calls of clears, draws and copies, and knows what the main context has. It belongs to the thread
// that draws, knows neither the device nor its resources' locks, and keeps no pointer from one call to the next.
class GLES2Player {
public:
    static constexpr uint32_t kMostUnits = 64;

    struct Driver {
        gl::GLuint windowFramebuffer = 0;
        bool gathersBlendedDraws = false; // until it runs out of memory
        uint32_t units = 0;               // that textures can be bound to
    };

    // The context may have any states now.
    void Reset(const Driver &driver);

    // Null: the window. Viewport and scissor go back to all of it.
    void SetTarget(GLFramebuffer *framebuffer, uint32_t width, uint32_t height);
    RenderStates &GetRenderStates() { return states_; }
    void SetSamplerStates(uint32_t unit, const SamplerStates &states) { samplers_.Set(unit, states); }

    void Clear(uint32_t flags, math3d::Color32 color, float depth, uint32_t stencil);
    // The pipeline has its uniforms. Hot.
    void Draw(const GLES2Draw &draw);
    void CopyTargetToTexture(const TargetCopy &copy, const GLES2Texture &texture);
    void CopyTargetToSurface(const GLES2RenderSurface &surface);
    // The first colour attachment into A8B8G8R8 pixels of its size, the bottom row first.
    bool Read(GLFramebuffer &framebuffer, image::SurfaceData &pixels);

private:
    void Bind(const GLES2Draw &draw);
    void ApplyTextures(const GLES2Draw &draw);

    Driver driver_;
    gl::GLuint framebuffer_ = 0; // that draws go to
    gl::BlendedVertices blendedVertices_;
    RenderStates states_;
    platform::gl::SamplerSet samplers_;
};

} // namespace kivo::device
