#pragma once

#include "uikit/texture/Texture2D.h"

#include <vector>

namespace kivo::image {
class ImageCompBlks;
class Pyramid;
} // namespace kivo::image

namespace cocos2d {

// A decoded picture in memory, top row first: the step between a file and a texture. The image library decodes, and
// owns the pixels. An `init` that fails leaves the pixels that there were. One thread at a time uses an image.
class Image : public Ref {
public:
    // Scripts know these numbers.
    enum class Format { JPG, PNG, TIFF, WEBP, PVR, ETC, S3TC, ATITC, TGA, RAW_DATA, COMP_BLOCKS, UNKOWN };
    static constexpr int MIPMAP_MAX = 16;

    // JPEG, PNG, TGA, DDS, KTX, PKM, PVR or the engine's block file; plain, or packed as Unpack.h tells. Only flat
    // pictures.
    bool initWithImageData(std::span<const uint8_t> file);
    bool initWithImageFile(const std::string &path);
    // Looks no name up, and says nothing of a missing file.
    bool initWithImageFileThreadSafe(const std::string &fullPath);
    // Copies pixels of R, G, B, A; false when there are too few.
    bool initWithRawData(std::span<const uint8_t> data, int width, int height, int bitsPerComponent = 8,
                         bool premultiplied = false);

    int getWidth() const { return _width; }
    int getHeight() const { return _height; }
    // Of the largest level, whose rows may be padded; of a block file its blocks. Good until the next `init`.
    const uint8_t *getData() const { return _data.address; }
    int getDataLen() const { return _data.len; }
    int getNumberOfMipmaps() const { return _blockImage ? 1 : int(_mipmaps.size()); }
    std::span<const MipmapInfo> getMipmaps() const { return _mipmaps; }

    Format getFileType() const { return _fileType; }
    // AUTO for a layout that the kit has no name for.
    Texture2D::PixelFormat getRenderFormat() const;
    int getBitPerPixel() const;
    // False for all that is compressed.
    bool hasAlpha() const { return !isCompressed() && _imagePixelFormat.HasAlpha(); }
    bool isCompressed() const { return _imagePixelFormat.IsCompressed(); }
    bool hasPremultipliedAlpha() const { return _hasPremultipliedAlpha; }

    // An image has one of the two.
    const std::shared_ptr<kivo::image::Pyramid> &getPyramid() const { return _pyramid; }
    const std::shared_ptr<kivo::image::ImageCompBlks> &getBlockImage() const { return _blockImage; }

    // As PNG or JPEG by the name's extension, without alpha unless `isToRGB` is false. Only pixels of eight bits a
    // channel, in any order.
    bool saveToFile(const std::string &filename, bool isToRGB = true);
    // The same for any pixels, as PNG or JPG.
    bool write(const std::string &path, Format format, bool withAlpha) const;

private:
    bool adopt(std::shared_ptr<kivo::image::Pyramid> pyramid);
    void adopt(std::shared_ptr<kivo::image::ImageCompBlks> blocks);

    MipmapInfo _data;
    int _width = 0;
    int _height = 0;
    Format _fileType = Format::UNKOWN;
    bool _hasPremultipliedAlpha = true;
    kivo::image::PixelFormat _imagePixelFormat;
    std::vector<MipmapInfo> _mipmaps;
    std::shared_ptr<kivo::image::Pyramid> _pyramid;
    std::shared_ptr<kivo::image::ImageCompBlks> _blockImage;
};

} // namespace cocos2d
