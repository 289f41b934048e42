#pragma once

#include "engine/gl/GL.h"
#include "engine/rm/RenderSurfaceImpl.h"

namespace kivo::device {

class GLES2Texture;

// Either has its own renderbuffer, or is a view of one level and face of a texture.
class GLES2RenderSurface final : public rm::RenderSurfaceImpl {
public:
    ~GLES2RenderSurface() override;

    void InitFromTexture(GLES2Texture &texture, uint32_t level, uint32_t face);

    gl::GLuint GetRenderbuffer() const { return renderbuffer_; } // 0 for a texture view
    const GLES2Texture *GetTexture() const { return texture_; }
    uint32_t GetLevel() const { return level_; }
    uint32_t GetFace() const { return face_; }
    gl::GLenum GetSizedFormat() const { return sizedFormat_; }

protected:
    bool DoInitialize(rm::ResourceUsage usage, const rm::RenderSurfaceDesc &desc) override;
    void DoRelease() override;

private:
    bool FindFormat();
    bool CreateStorage();

    gl::GLenum sizedFormat_ = 0;
    gl::GLuint renderbuffer_ = 0;
    const GLES2Texture *texture_ = nullptr; // kept alive by the resource that owns this surface
    uint32_t level_ = 0;
    uint32_t face_ = 0;
};

} // namespace kivo::device
