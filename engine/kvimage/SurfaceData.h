#pragma once

#include "engine/kvimage/ImageFileType.h"
#include "engine/kvimage/PixelFormat.h"

#include <memory>

namespace kivo::image {

// A block of bytes that several views may share, such as a whole image file.
using SharedBytes = std::shared_ptr<uint8_t[]>;

// The pixels of one 2D picture. Rows follow each other at GetPitch; the first byte is that of the first row.
// Held through std::shared_ptr by every surface that shows it, and not synchronised: one thread writes at a
// time. Failures are empty pointers and false, and leave the pixels as they were.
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
    // Reads the same bytes as another format with pixels of the same size.
    virtual bool SetPixelFormat(PixelFormat format) = 0;

    // A scaled copy in the same format, filtered bilinearly.
    virtual std::shared_ptr<SurfaceData> Resize(uint32_t width, uint32_t height) const;
    virtual bool FlipVertical();
    virtual bool FlipHorizontal();
    // The picture as a file of one of the common types, its first row on top; `size` is the file's length.
    virtual SharedBytes Save(ImageFileType type, uint32_t &size) const;

    // A copy in another format; empty when no converters lead there, and for its own format.
    std::shared_ptr<SurfaceData> Convert(PixelFormat format) const;
};

// The part that is the same wherever pixels lie in plain memory.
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
