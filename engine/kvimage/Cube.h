#pragma once

#include "engine/kvimage/Mipmap.h"

#include <array>

namespace kivo::image {

// Six surfaces in the order +X, -X, +Y, -Y, +Z, -Z.
class Cube : public Mipmap {
public:
    using Faces = std::array<std::shared_ptr<Surface>, 6>;

    // If a face is missing, logs an error and returns null.
    static std::shared_ptr<Cube> Create(Faces faces);

    std::shared_ptr<Surface> GetFace(uint32_t index) const { return index < faces_.size() ? faces_[index] : nullptr; }

    ImageShape GetType() const override { return ImageShape::Cube; }
    PixelFormat GetPixelFormat() const override;
    uint32_t GetWidth() const override;
    uint32_t GetHeight() const override;
    uint32_t GetSurfaceCount() const override { return uint32_t(faces_.size()); }
    std::shared_ptr<Surface> GetSurface(uint32_t index) override { return GetFace(index); }
    bool Downsample() override;
    std::shared_ptr<Mipmap> CreateNextMip() const override;
    bool ResizeToPowerOfTwo() override;
    bool FlipVertical() override;
    bool FlipHorizontal() override;
    bool SetPixelFormat(PixelFormat format) override;
    std::shared_ptr<Mipmap> CreateConverted(PixelFormat format) const override;

private:
    explicit Cube(Faces faces) : faces_(std::move(faces)) {}

    Faces faces_;
};

} // namespace kivo::image
