#pragma once

#include "engine/kvimage/ImageFileType.h"
#include "engine/kvimage/SurfaceData.h"

#include <span>

namespace kivo::image {

class Image;

// Turns the bytes of an image file into an image. The bytes alone decide what type of file it is. Any thread
// may load.
class ImageLoader {
public:
    static ImageLoader &Instance();

    // Empty when the type is unknown or the file is broken. Container files (DDS, KTX, PVR ...) keep the bytes
    // and show their pixels in place.
    std::shared_ptr<Image> Load(SharedBytes data, uint32_t size) const;
    // For bytes that others read too, such as those of a cached file: the pixels of a container are for reading only,
    // except that the levels of one that IsBottomUp may be turned round.
    std::shared_ptr<Image> Load(std::shared_ptr<const char> file, uint32_t size) const;
    // Copies the bytes first.
    std::shared_ptr<Image> Load(const void *data, uint32_t size) const;

    static ImageFileType DetectFileType(std::span<const uint8_t> file);
    // "PNG", "COMPBLKS"; throws std::out_of_range for a number that is no type.
    static const char *GetFileTypeName(ImageFileType type);
    // The layout in which 8-bit colours come out of the common file types.
    static PixelFormat GetNativePixelFormat(bool alpha);

private:
    ImageLoader() = default;
};

} // namespace kivo::image
