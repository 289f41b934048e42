#pragma once

#include "engine/kvimage/Image.h"

namespace kivo::image {

struct LevelLayout;

// An image file that stores its levels ready for use: DDS, KTX, PVR, PKM, and ASTC.
class ContainerImage : public Image {
public:
    std::shared_ptr<Pyramid> GetPyramid(bool alpha) const override { return alpha ? alphaPyramid_ : pyramid_; }
    ImageShape GetTextureType() const override { return shape_; }
    bool IsArray() const override { return shape_ == ImageShape::SurfaceArray; }
    bool HasAlphaPyramid() const override { return alphaPyramid_ != nullptr; }
    ImageFileType GetFileType() const override { return fileType_; }
    uint32_t GetWidth() const override { return width_; }
    uint32_t GetHeight() const override { return height_; }
    bool IsBottomUp() const override;

protected:
    ContainerImage(ImageFileType fileType, const LevelLayout &layout, std::shared_ptr<Pyramid> pyramid,
                   std::shared_ptr<Pyramid> alphaPyramid = nullptr);

private:
    ImageFileType fileType_;
    ImageShape shape_;
    uint32_t width_, height_;
    std::shared_ptr<Pyramid> pyramid_, alphaPyramid_;
};

} // namespace kivo::image
