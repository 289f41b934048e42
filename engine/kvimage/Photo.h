#pragma once

#include "engine/kvimage/BitmapPtr.h"
#include "engine/kvimage/ImageFileType.h"

#include <optional>
#include <string>
#include <string_view>

namespace kivo::image {

// An image from the player, with 24 or 32 bits per pixel and always upright. Used to create scaled copies. Works on any
// thread.
class Photo {
public:
    // The extension of `name` decides the type. Returns nothing if the file is damaged or has another type.
    static std::optional<Photo> Load(std::string_view name, std::string_view file);

    int GetWidth() const;
    int GetHeight() const;
    // Cuts `cutWidth` x `cutHeight` pixels out of the middle, and scales them to `width` x `height` with a box filter.
    // Returns nothing if there is not enough memory.
    std::optional<Photo> CutMiddle(int cutWidth, int cutHeight, int width, int height) const;
    // Returns the image as a file, or an empty string if that fails. The photo cannot be used afterwards. `quality` is
    // for JPEG: 1 to 100, or 0 for the default.
    std::string Save(ImageFileType type, int quality) &&;

private:
    explicit Photo(BitmapPtr bitmap) : bitmap_(std::move(bitmap)) {}

    BitmapPtr bitmap_; // 24 or 32 bits
};

} // namespace kivo::image
