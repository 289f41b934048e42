#pragma once

#include "engine/kvimage/BitmapPtr.h"
#include "engine/kvimage/ImageFileType.h"

#include <optional>
#include <string>
#include <string_view>

namespace kivo::image {

// A user's picture, upright and in full colours, with or without alpha, of which scaled copies are made. Any thread.
class Photo {
public:
    // The name's extension tells the type. Nothing for a file that is broken, or of another type.
    static std::optional<Photo> Load(std::string_view name, std::string_view file);

    int GetWidth() const;
    int GetHeight() const;
    // So much of its middle, scaled with the box filter. Nothing when there is no memory for it.
    std::optional<Photo> CutMiddle(int cutWidth, int cutHeight, int width, int height) const;
    // As a file, which uses the picture up; empty when that fails. The quality is JPEG's: 1 to 100, or 0 for the usual.
    std::string Save(ImageFileType type, int quality) &&;

private:
    explicit Photo(BitmapPtr bitmap) : bitmap_(std::move(bitmap)) {}

    BitmapPtr bitmap_; // 24 or 32 bits
};

} // namespace kivo::image
