#pragma once

#include "engine/fx/States.h"
#include "engine/gl/GL.h"
#include "engine/rm/TextureImpl.h"

#include <array>
#include <optional>

namespace kivo::device {

// The values of a texture unit, by fx::SamplerStateId.
using SamplerStates = std::array<uint32_t, fx::kSamplerStateCount>;

class GLES2Texture final : public rm::TextureImpl {
public:
    ~GLES2Texture() override;

    uint32_t GetWidth() const override { return width_; }
    uint32_t GetHeight() const override { return height_; }
    uint32_t GetDepth() const override { return depth_; }
    uint32_t GetArraySize() const override { return arraySize_; }
    rm::TextureType GetTextureType() const override { return type_; }
    uint32_t GetLevelCount() const override { return levelCount_; }
    image::PixelFormat GetPixelFormat() const override { return format_; }
    bool IsRenderable() const override { return renderable_; }

    // --- For the thread that draws.

    // Binds the texture to the unit, filtered and addressed as the unit says. `compare`: a shadow sampler reads it.
    // Hot.
    void ApplySamplerStates(uint32_t unit, const SamplerStates &states, bool compare);

    // A dynamic texture may change both from frame to frame.
    gl::GLuint GetName() const;
    gl::GLenum GetTarget() const;
    gl::GLenum GetSizedFormat() const { return sizedFormat_; }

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
    gl::GLuint name_ = 0;
    gl::GLenum target_ = 0;
    gl::GLenum internalFormat_ = 0;
    gl::GLenum sizedFormat_ = 0;
    gl::GLenum pixelFormat_ = 0; // of uncompressed uploads, with its type
    gl::GLenum pixelType_ = 0;
    rm::TextureType type_ = rm::TextureType::Plain;
    uint32_t width_ = 0;
    uint32_t height_ = 0;
    uint32_t depth_ = 1;
    uint32_t arraySize_ = 1;
    uint32_t levelCount_ = 0;
    image::PixelFormat format_;
    bool renderable_ = false;

    // What the texture object has; empty when that is not known.
    std::optional<SamplerStates> appliedStates_;
    bool appliedCompare_ = false;
};

} // namespace kivo::device
