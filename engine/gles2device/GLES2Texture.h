#pragma once

#include "engine/gles2device/GLStorage.h"
#include "engine/rm/TextureImpl.h"

namespace kivo::dyntex {
class IDynamicTextureGL;
}

namespace kivo::device {

class GLES2Texture final : public rm::TextureImpl {
public:
    // `recorded`: its updates are render commands. It is made by the calling thread all the same.
    explicit GLES2Texture(bool recorded = false) : recorded_(recorded) {}
    ~GLES2Texture() override;

    // In place of Initialize: the largest level of that texture, which keeps the OpenGL object.
    void InitTopLevelView(const GLES2Texture &texture);

    bool IsWriteRecorded() const override { return recorded_; }

    // --- For the thread that draws.

    // A dynamic texture may change both from frame to frame.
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
    PixelLayout layout_; // of a compressed texture only what it is kept as
    bool isView_ = false;
    const dyntex::IDynamicTextureGL *dynamic_ = nullptr; // the base keeps it
};

} // namespace kivo::device
