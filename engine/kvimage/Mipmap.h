#pragma once

#include "engine/kvimage/PixelFormat.h"

#include <memory>

namespace kivo::image {

class Surface;

enum class ImageShape : int32_t {
    Surface,      // one 2D image
    Volume,       // a 3D image
    Cube,         // six faces
    SurfaceArray, // 2D images of the same size
    CubeArray,    // only in files
};

// One level of an image. If a level is changed in place, all its users see the change. Functions return null or false
// if they fail.
class Mipmap {
public:
    virtual ~Mipmap() = default;

    virtual ImageShape GetType() const = 0;
    virtual PixelFormat GetPixelFormat() const = 0;
    virtual uint32_t GetWidth() const = 0;
    virtual uint32_t GetHeight() const = 0;
    virtual uint32_t GetDepth() const { return 1; } // slices of a volume, layers of an array
    // The surfaces of the level: faces, slices, layers, or the level itself.
    virtual uint32_t GetSurfaceCount() const = 0;
    virtual std::shared_ptr<Surface> GetSurface(uint32_t index) = 0;

    // Scale to the next smaller level, in place or as a copy.
    virtual bool Downsample() = 0;
    virtual std::shared_ptr<Mipmap> CreateNextMip() const = 0;
    // Scales the sides up to powers of two. False if they already are.
    virtual bool ResizeToPowerOfTwo() = 0;

    virtual bool FlipVertical() = 0;
    virtual bool FlipHorizontal() = 0;
    virtual bool FlipDepth() { return false; }

    // Interprets the same bytes as another format, which must have the same pixel size.
    virtual bool SetPixelFormat(PixelFormat format) = 0;
    virtual std::shared_ptr<Mipmap> CreateConverted(PixelFormat format) const = 0;

    bool IsPowerOfTwo() const;
};

// The size of the next smaller level.
constexpr uint32_t HalfSize(uint32_t size) { return size < 4 ? 1 : size / 2; }

// The number of levels from this size down to 1 x 1 x 1.
uint32_t GetMipLevelCount(uint32_t width, uint32_t height, uint32_t depth);

} // namespace kivo::image
