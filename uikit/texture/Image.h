#pragma once

#include "uikit/texture/Texture2D.h"

#include <vector>

namespace kivo::image {
class ImageCompBlks;
class Pyramid;
} // namespace kivo::image

namespace cocos2d {

// A decoded picture in memory, top row first. It is the step between a file and a texture. The image library decodes it
// and owns the pixels. If an `init` function fails, the old pixels stay. Only one thread at a time may use an image.
class Image : public Ref {
public:
    // Scripts use these numbers.
    enum class Format { JPG, PNG, TIFF, WEBP, PVR, ETC, S3TC, ATITC, TGA, RAW_DATA, COMP_BLOCKS, UNKOWN };
    static constexpr int MIPMAP_MAX = 16;

    // Supports JPEG, PNG, TGA, DDS, KTX, PKM, PVR and the engine's block files, plain or packed (see Unpack.h). Only 2D
    // pictures.
    bool initWithImageData(std::span<const uint8_t> file);
    bool initWithImageFile(const std::string &path);
    // Takes a full path, and logs nothing if the file is missing.
    bool initWithImageFileThreadSafe(const std::string &fullPath);
    // Copies RGBA pixels. Returns false if there are too few.
    bool initWithRawData(std::span<const uint8_t> data, int width, int height, int bitsPerComponent = 8,
                         bool premultiplied = false);

    int getWidth() const { return _width; }
    int getHeight() const { return _height; }
    // Pixels of the largest mipmap level, whose rows may be padded, or the color blocks of a block file. Valid until
    // the next `init`.
    const uint8_t *getData() const { return _data.address; }
    int getDataLen() const { return _data.len; }
    int getNumberOfMipmaps() const { return _blockImage ? 1 : int(_mipmaps.size()); }
    std::span<const MipmapInfo> getMipmaps() const { return _mipmaps; }

    Format getFileType() const { return _fileType; }
    // AUTO if the UI has no name for the format.
    Texture2D::PixelFormat getRenderFormat() const;
    int getBitPerPixel() const;
    // False for all compressed formats.
    bool hasAlpha() const { return !isCompressed() && _imagePixelFormat.HasAlpha(); }
    bool isCompressed() const { return _imagePixelFormat.IsCompressed(); }
    bool hasPremultipliedAlpha() const { return _hasPremultipliedAlpha; }

    // An image has one of these two. The other is null.
    const std::shared_ptr<kivo::image::Pyramid> &getPyramid() const { return _pyramid; }
    const std::shared_ptr<kivo::image::ImageCompBlks> &getBlockImage() const { return _blockImage; }

    // Saves as PNG or JPEG, depending on the extension, without alpha unless `isToRGB` is false. Only for pixels with
    // eight bits per channel. The channels may be in any order.
    bool saveToFile(const std::string &filename, bool isToRGB = true);
    // Saves pixels of any format as PNG or JPG.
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
