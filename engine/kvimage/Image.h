#pragma once

#include "engine/kvimage/ImageFileType.h"
#include "engine/kvimage/Mipmap.h"

namespace kivo::image {

class Pyramid;

// A loaded image file.
class Image {
public:
    virtual ~Image() = default;

    // Returns the levels of the image. With `alpha`, returns those of a separate alpha image, or null if there is none.
    // Few files have one.
    virtual std::shared_ptr<Pyramid> GetPyramid(bool alpha = false) const = 0;
    virtual ImageShape GetTextureType() const = 0;
    virtual bool IsArray() const = 0;
    virtual bool HasAlphaPyramid() const = 0;
    virtual ImageFileType GetFileType() const = 0;
    virtual uint32_t GetWidth() const = 0;
    virtual uint32_t GetHeight() const = 0;
    // Whether the first row in memory is the bottom row of the image.
    virtual bool IsBottomUp() const { return false; }
};

} // namespace kivo::image
