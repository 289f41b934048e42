#pragma once

#include "engine/kvimage/ImageFileType.h"
#include "engine/kvimage/PixelFormat.h"

#include <memory>

namespace kivo::image {

// A block of bytes that several views may share, such as a whole image file.
using SharedBytes = std::shared_ptr<uint8_t[]>;

// The pixels of a 2D image, with GetPitch bytes from one row to the next. The data starts with the first row. Surfaces
// share it through std::shared_ptr. Not synchronized, so only one thread may write at a time. If a function fails, it
// returns null or false and does not change the pixels.
class SurfaceData {
public:
    virtual ~SurfaceData() = default;

    virtual uint8_t *GetData() = 0;
    virtual const uint8_t *GetData() const = 0;
    virtual uint32_t GetSize() const = 0;
    virtual PixelFormat GetPixelFormat() const = 0;
    virtual uint32_t GetPitch() const = 0; // 0: block-compressed
    virtual uint32_t GetWidth() const = 0;
    virtual uint32_t GetHeight() const = 0;
    // Interprets the same bytes as another format, which must have the same pixel size.
    virtual bool SetPixelFormat(PixelFormat format) = 0;

    // Returns a scaled copy in the same format, with bilinear filtering.
    virtual std::shared_ptr<SurfaceData> Resize(uint32_t width, uint32_t height) const;
    virtual bool FlipVertical();
    virtual bool FlipHorizontal();
    // Returns the image as a file of one of the common types. The first row is at the top. `size` receives the size of
    // the file.
    virtual SharedBytes Save(ImageFileType type, uint32_t &size) const;

    // Returns a copy in another format. Null if there is no conversion, or if the format is the same.
    std::shared_ptr<SurfaceData> Convert(PixelFormat format) const;
};

// Base class for pixels in plain memory.
class MemorySurfaceData : public SurfaceData {
public:
    uint8_t *GetData() final { return data_; }
    const uint8_t *GetData() const final { return data_; }
    uint32_t GetSize() const final { return size_; }
    PixelFormat GetPixelFormat() const final { return format_; }
    uint32_t GetPitch() const final { return pitch_; }
    uint32_t GetWidth() const final { return width_; }
    uint32_t GetHeight() const final { return height_; }
    bool SetPixelFormat(PixelFormat format) final;

protected:
    MemorySurfaceData(uint8_t *data, uint32_t size, PixelFormat format, uint32_t width, uint32_t height, uint32_t pitch)
        : data_(data), size_(size), format_(format), width_(width), height_(height), pitch_(pitch) {}

private:
    uint8_t *data_;
    uint32_t size_;
    PixelFormat format_;
    uint32_t width_, height_, pitch_;
};

} // namespace kivo::image
