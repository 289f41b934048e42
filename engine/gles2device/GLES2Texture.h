#pragma once

#include "engine/gles2device/GLStorage.h"
#include "engine/rm/TextureImpl.h"

namespace kivo::dyntex {
class IDynamicTextureGL;
}

namespace kivo::device {

class GLES2Texture final : public rm::TextureImpl {
public:
    // If `recorded` is true, updates are render commands. The calling thread still creates the texture itself.
    explicit GLES2Texture(bool recorded = false) : recorded_(recorded) {}
    ~GLES2Texture() override;

    // Call instead of Initialize. The view shows only the largest level of `texture`, which keeps ownership of the GL
    // object.
    void InitTopLevelView(const GLES2Texture &texture);

    bool IsWriteRecorded() const override { return recorded_; }

    // --- Used by the render thread.

    // These two may change from frame to frame if the texture is dynamic.
    gl::GLuint GetName() const;
    gl::GLenum GetTarget() const;
    gl::GLenum GetSizedFormat() const { return layout_.sized; }
    bool IsTopLevelView() const { return isView_; }

protected:
    bool DoInitialize(rm::ResourceUsage usage, const rm::TextureDesc &desc) override;
    bool InitFromDynamicTexture(const std::shared_ptr<dyntex::IDynamicTexture> &texture) override;
    void DoRelease() override;
    void Update2D(uint32_t level, uint32_t x, uint32_t y, const image::SurfaceData &data, bool discard) override;
    void Update3D(uint32_t level, uint32_t x, uint32_t y, uint32_t z, const image::VolumeData &data,
                  bool discard) override;
    void UpdateCube(uint32_t level, uint32_t x, uint32_t y, uint32_t face, const image::SurfaceData &data,
                    bool discard) override;
    void UpdateArray(uint32_t level, uint32_t x, uint32_t y, uint32_t index, const image::SurfaceData &data,
                     bool discard) override;

private:
    struct Block;
    struct Object;
    struct Position {
        gl::GLint x, y, z = 0;
    };

    uint32_t CountLevels(const image::Pyramid &levels) const;
    bool IsTypeSupported() const;
    bool FindFormat(bool hasPixels);
    bool FindCompressedFormat(bool hasPixels);

    void Allocate();
    void Upload(const image::Pyramid &levels);
    Block GetLevelBlock(uint32_t level) const;
    Object GetObject() const;
    void Write(uint32_t level, uint32_t face, Position to, const Block &block);

    const bool recorded_;
    gl::GLuint name_ = 0;
    gl::GLenum target_ = 0;
    PixelLayout layout_; // for compressed textures only `internal` is set
    bool isView_ = false;
    const dyntex::IDynamicTextureGL *dynamic_ = nullptr; // owned by the base class
};

} // namespace kivo::device
