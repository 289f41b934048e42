#pragma once

#include "engine/kvimage/ImageFileType.h"
#include "engine/kvimage/SurfaceData.h"

#include <span>

namespace kivo::image {

class Image;

// Loads images from the bytes of a file. Detects the type of the file from these bytes alone. Thread-safe.
class ImageLoader {
public:
    static ImageLoader &Instance();

    // Returns null if the type is unknown or the file is damaged. Images from container files (DDS, KTX, PVR, ...) keep
    // `data`, and refer to the pixels in it.
    std::shared_ptr<Image> Load(SharedBytes data, uint32_t size) const;
    // For bytes that have other readers, such as a cached file. Do not change the pixels of a container file. Only its
    // levels may be flipped if IsBottomUp is set, because they are copies.
    std::shared_ptr<Image> Load(std::shared_ptr<const char> file, uint32_t size) const;
    // Copies the bytes first.
    std::shared_ptr<Image> Load(const void *data, uint32_t size) const;

    static ImageFileType DetectFileType(std::span<const uint8_t> file);
    // Returns a name such as "PNG" or "COMPBLKS". Throws std::out_of_range if the type is invalid.
    static const char *GetFileTypeName(ImageFileType type);
    // The format of 8-bit colors from the common file types.
    static PixelFormat GetNativePixelFormat(bool alpha);

private:
    ImageLoader() = default;
};

} // namespace kivo::image
