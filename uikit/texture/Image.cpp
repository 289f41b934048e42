#include "uikit/texture/Image.h"

#include "engine/common/WholeFile.h"
#include "engine/framework/Text.h"
#include "engine/kvimage/ImageCompBlks.h"
#include "engine/kvimage/ImageLoader.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/Surface.h"
#include "engine/kvimage/SurfaceDataSharedMemory.h"
#include "uikit/base/Log.h"
#include "uikit/file/FileUtils.h"
#include "uikit/texture/Unpack.h"

#include <climits>
#include <cstring>

namespace cocos2d {

namespace {

namespace image = kivo::image;
using KitFormat = Texture2D::PixelFormat;

constexpr std::pair<image::ImageFileType, Image::Format> kFileTypes[] = {
    {image::ImageFileType::JPG, Image::Format::JPG}, {image::ImageFileType::PNG, Image::Format::PNG},
    {image::ImageFileType::TGA, Image::Format::TGA}, {image::ImageFileType::DDS, Image::Format::S3TC},
    {image::ImageFileType::KTX, Image::Format::ETC}, {image::ImageFileType::PKM, Image::Format::ETC},
    {image::ImageFileType::PVR, Image::Format::PVR}, {image::ImageFileType::CompBlks, Image::Format::COMP_BLOCKS},
};

constexpr std::pair<image::PixelFormat, KitFormat> kRenderFormats[] = {
    {image::PF_A8R8G8B8, KitFormat::BGRA8888},
    {image::PF_A8B8G8R8, KitFormat::RGBA8888},
    {image::PF_B8G8R8, KitFormat::RGB888},
    {image::PF_R5G6B5, KitFormat::RGB565},
    {image::PF_A8, KitFormat::A8},
    {image::PF_L8, KitFormat::I8},
    {image::PF_A8L8, KitFormat::AI88},
    {image::PF_R4G4B4A4, KitFormat::RGBA4444},
    {image::PF_R5G5B5A1, KitFormat::RGB5A1},
    {image::PF_PVRTC_4bpp_RGB, KitFormat::PVRTC4},
    {image::PF_PVRTC_4bpp_RGBA, KitFormat::PVRTC4A},
    {image::PF_PVRTC_2bpp_RGB, KitFormat::PVRTC2},
    {image::PF_PVRTC_2bpp_RGBA, KitFormat::PVRTC2A},
    {image::PF_ETC1, KitFormat::ETC},
    {image::PF_DXT1, KitFormat::S3TC_DXT1},
    {image::PF_DXT3, KitFormat::S3TC_DXT3},
    {image::PF_DXT5, KitFormat::S3TC_DXT5},
    {image::PF_ATC_RGB, KitFormat::ATC_RGB},
    {image::PF_ATC_RGBA_EXPLICIT_ALPHA, KitFormat::ATC_EXPLICIT_ALPHA},
    {image::PF_ATC_RGBA_INTERPOLATED_ALPHA, KitFormat::ATC_INTERPOLATED_ALPHA},
};

template <class Key, class Result, size_t count>
Result lookUp(const std::pair<Key, Result> (&table)[count], Key key, Result fallback) {
    const auto row = std::ranges::find(table, key, &std::pair<Key, Result>::first);
    return row == std::end(table) ? fallback : row->second;
}

} // namespace

bool Image::initWithImageFile(const std::string &path) {
    return initWithImageData(FileUtils::getInstance()->getDataFromFile(path).asSpan());
}

bool Image::initWithImageFileThreadSafe(const std::string &fullPath) {
    Data file;
    if (!FileUtils::getInstance()->readFile(fullPath, file) || !initWithImageData(file.asSpan())) return false;
    // The pixels may be premultiplied: a script can say so of the texture later.
    if (_pyramid) image::FixAlphaEdges(*_pyramid->GetSurface(0)->GetData(), true);
    return true;
}

bool Image::initWithImageData(std::span<const uint8_t> file) {
    Data unpacked;
    if (isPacked(file)) {
        unpacked = unpack(file);
        file = unpacked.asSpan();
    }
    if (file.empty() || file.size() > INT_MAX) return false;
    const auto decoded = image::ImageLoader::Instance().Load(file.data(), uint32_t(file.size()));
    if (!decoded) return false;
    _hasPremultipliedAlpha = false;
    _fileType = lookUp(kFileTypes, decoded->GetFileType(), Format::UNKOWN);
    if (_fileType == Format::UNKOWN)
        logWithLevel(kLogError, "cocos2d: Image: the UI cannot show WebP, BMP, or GIF images");
    if (_fileType != Format::COMP_BLOCKS) return _fileType != Format::UNKOWN && adopt(decoded->GetPyramid());
    adopt(std::static_pointer_cast<image::ImageCompBlks>(decoded));
    return true;
}

bool Image::initWithRawData(std::span<const uint8_t> data, int width, int height, int, bool premultiplied) {
    const uint64_t size = uint64_t(width) * uint64_t(height) * 4;
    if (width <= 0 || height <= 0 || size > data.size() || size > INT_MAX) return false;
    image::SharedBytes copy(new uint8_t[size]);
    std::memcpy(copy.get(), data.data(), size);
    const auto pixels =
        image::SurfaceDataSharedMemory::Create(copy, 0, image::PF_A8B8G8R8, uint32_t(width), uint32_t(height), 0);
    _hasPremultipliedAlpha = premultiplied;
    return adopt(image::Pyramid::Create(std::make_shared<image::Surface>(pixels), false));
}

bool Image::adopt(std::shared_ptr<image::Pyramid> pyramid) {
    const auto top = pyramid ? pyramid->GetLevel(0) : nullptr;
    if (!top || top->GetType() != image::ImageShape::Surface || !top->GetSurface(0)->GetData()) return false;
    if (pyramid->IsBottomUp()) pyramid->FlipVertical();
    _mipmaps.clear();
    for (uint32_t level = 0; level < MIPMAP_MAX; ++level) {
        const auto surface = pyramid->GetSurface(level);
        if (!surface || !surface->GetData()) break;
        _mipmaps.push_back({surface->GetData()->GetData(), int(surface->GetData()->GetSize())});
    }
    _data = _mipmaps.front();
    _width = int(top->GetWidth());
    _height = int(top->GetHeight());
    _imagePixelFormat = top->GetPixelFormat();
    _pyramid = std::move(pyramid);
    _blockImage.reset();
    return true;
}

void Image::adopt(std::shared_ptr<image::ImageCompBlks> blocks) {
    _mipmaps.clear();
    _data = {blocks->GetColorData().data(), int(blocks->GetColorData().size())};
    _width = int(blocks->GetWidth());
    _height = int(blocks->GetHeight());
    _imagePixelFormat = blocks->GetColorFormat();
    _blockImage = std::move(blocks);
    _pyramid.reset();
}

KitFormat Image::getRenderFormat() const {
    return _imagePixelFormat ? lookUp(kRenderFormats, _imagePixelFormat, KitFormat::AUTO) : KitFormat::NONE;
}

int Image::getBitPerPixel() const {
    uint32_t pixelCount = 0;
    const uint32_t bits = _imagePixelFormat.GetBitsPerPixel(pixelCount);
    return pixelCount ? int(bits / pixelCount) : 0;
}

bool Image::saveToFile(const std::string &filename, bool isToRGB) {
    if (isCompressed() || getBitPerPixel() < 24) {
        logWithLevel(kLogError, "cocos2d: Image: saveToFile is only support for Texture2D::PixelFormat::RGB888 or "
                                "Texture2D::PixelFormat::RGBA8888 uncompressed data for now");
        return false;
    }
    const std::string lower = kivo::sys::ToLowerCopy(filename);
    if (lower.size() > 4 && lower.find(".png") != lower.npos) return write(filename, Format::PNG, !isToRGB);
    return lower.size() > 4 && lower.find(".jpg") != lower.npos && write(filename, Format::JPG, false);
}

bool Image::write(const std::string &path, Format format, bool withAlpha) const {
    const image::PixelFormat native = image::ImageLoader::GetNativePixelFormat(withAlpha);
    const auto pixels = _pyramid && _imagePixelFormat != native ? _pyramid->CreateConverted(native) : _pyramid;
    uint32_t size = 0;
    const image::SharedBytes file =
        pixels ? pixels->Save(format == Format::PNG ? image::ImageFileType::PNG : image::ImageFileType::JPG, size)
               : nullptr;
    return file && kivo::common::WriteWholeFile(path, file.get(), size);
}

} // namespace cocos2d
