#pragma once

#include "engine/kvimage/PixelFormat.h"

#include <memory>

namespace kivo::image {

class Surface;

enum class ImageShape : int32_t {
    Surface,      // one 2D picture
    Volume,       // a 3D picture
    Cube,         // six faces
    SurfaceArray, // 2D pictures of one size
    CubeArray,    // only in files
};

// One level of an image. What changes a level in place, every holder of it sees. Failures are empty pointers
// and false.
class Mipmap {
public:
    virtual ~Mipmap() = default;

    virtual ImageShape GetType() const = 0;
    virtual PixelFormat GetPixelFormat() const = 0;
    virtual uint32_t GetWidth() const = 0;
    virtual uint32_t GetHeight() const = 0;
    virtual uint32_t GetDepth() const { return 1; } // slices of a volume, layers of an array
    // The pictures that make the level: faces, slices, layers or the one itself.
    virtual uint32_t GetSurfaceCount() const = 0;
    virtual std::shared_ptr<Surface> GetSurface(uint32_t index) = 0;

    // The next smaller level, in place and as a new one.
    virtual bool Downsample() = 0;
    virtual std::shared_ptr<Mipmap> CreateNextMip() const = 0;
    // Scales up to sides that are powers of two; false when they are already.
    virtual bool ResizeToPowerOfTwo() = 0;

    virtual bool FlipVertical() = 0;
    virtual bool FlipHorizontal() = 0;
    virtual bool FlipDepth() { return false; }

    // Reads the same bytes as another format with pixels of the same size.
    virtual bool SetPixelFormat(PixelFormat format) = 0;
    virtual std::shared_ptr<Mipmap> CreateConverted(PixelFormat format) const = 0;

    bool IsPowerOfTwo() const;
};

// The size of the next smaller level.
constexpr uint32_t HalfSize(uint32_t size) { return size < 4 ? 1 : size / 2; }

// Levels from this size down to 1 x 1 x 1.
uint32_t GetMipLevelCount(uint32_t width, uint32_t height, uint32_t depth);

} // namespace kivo::image
