#pragma once

#include "engine/kvimage/Image.h"

namespace kivo::image {

// An image whose levels lie in the file as they are used: DDS, KTX, PVR, PKM, ASTC.
class ContainerImage : public Image {
public:
    std::shared_ptr<Pyramid> GetPyramid(bool alpha) const override {
        return alpha ? content_.alphaPyramid : content_.pyramid;
    }
    ImageShape GetTextureType() const override { return content_.shape; }
    bool IsArray() const override { return content_.isArray; }
    bool HasAlphaPyramid() const override { return content_.alphaPyramid != nullptr; }
    ImageFileType GetFileType() const override { return content_.fileType; }
    uint32_t GetWidth() const override { return content_.width; }
    uint32_t GetHeight() const override { return content_.height; }
    uint32_t GetDepth() const { return content_.depth; }
    PixelFormat GetPixelFormat() const { return content_.format; }
    bool IsBottomUp() const override;

protected:
    struct Content {
        ImageFileType fileType;
        ImageShape shape = ImageShape::Surface;
        bool isArray = false;
        PixelFormat format;
        uint32_t width, height, depth = 1;
        std::shared_ptr<Pyramid> pyramid;
        std::shared_ptr<Pyramid> alphaPyramid = nullptr;
    };
    explicit ContainerImage(Content content) : content_(std::move(content)) {}

private:
    Content content_;
};

} // namespace kivo::image
