#pragma once

#include "engine/kvimage/Image.h"

#include <span>

namespace kivo::image {

class SurfaceDataFI;

// An image from one of the common file types. It has one level, with the bottom row first.
class ImageFI : public Image {
public:
    static std::shared_ptr<ImageFI> Load(ImageFileType type, std::span<const uint8_t> file);

    // Returns a new pyramid with the same pixels at each call.
    std::shared_ptr<Pyramid> GetPyramid(bool alpha) const override;
    ImageShape GetTextureType() const override { return ImageShape::Surface; }
    bool IsArray() const override { return false; }
    bool HasAlphaPyramid() const override { return false; }
    ImageFileType GetFileType() const override { return type_; }
    uint32_t GetWidth() const override;
    uint32_t GetHeight() const override;
    bool IsBottomUp() const override { return true; }

private:
    ImageFI(ImageFileType type, std::shared_ptr<SurfaceDataFI> data) : type_(type), data_(std::move(data)) {}

    ImageFileType type_;
    std::shared_ptr<SurfaceDataFI> data_;
};

} // namespace kivo::image
