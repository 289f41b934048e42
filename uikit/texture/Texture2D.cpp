#include "uikit/texture/Texture2D.h"

#include "engine/kvimage/ImageCompBlks.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/SurfaceDataSharedMemory.h"
#include "uikit/base/Configuration.h"
#include "uikit/base/Director.h"
#include "uikit/base/Log.h"
#include "uikit/base/StringUtils.h"
#include "uikit/font/Device.h"
#include "uikit/hal/Renderer.h"
#include "uikit/shader/GLProgramCache.h"
#include "uikit/texture/Image.h"

namespace cocos2d {

namespace {

namespace image = kivo::image;
using PixelFormat = Texture2D::PixelFormat;
using hal::TextureFormat;

struct PixelFormatInfo {
    TextureFormat textureFormat;
    int bpp;
    bool compressed;
    bool alpha;
};

struct FormatRow {
    PixelFormat format;
    const char *name;
    image::PixelFormat layout; // format of the data to upload
    PixelFormatInfo info;
};

constexpr FormatRow kFormats[] = {
    {PixelFormat::BGRA8888, "BGRA8888", image::PF_A8R8G8B8, {TextureFormat::A8R8G8B8, 32, false, true}},
    {PixelFormat::RGBA8888, "RGBA8888", image::PF_A8B8G8R8, {TextureFormat::A8B8G8R8, 32, false, true}},
    {PixelFormat::RGB888, "RGB888", image::PF_B8G8R8, {TextureFormat::R8G8B8, 24, false, false}},
    {PixelFormat::RGB565, "RGB565", image::PF_R5G6B5, {TextureFormat::R5G6B5, 16, false, false}},
    {PixelFormat::A8, "A8", image::PF_A8, {TextureFormat::A8, 8, false, false}},
    {PixelFormat::I8, "I8", image::PF_L8, {TextureFormat::L8, 8, false, false}},
    {PixelFormat::AI88, "AI88", image::PF_A8L8, {TextureFormat::A8L8, 16, false, true}},
    {PixelFormat::RGBA4444, "RGBA4444", image::PF_R4G4B4A4, {TextureFormat::A4R4G4B4, 16, false, true}},
    {PixelFormat::RGB5A1, "RGB5A1", image::PF_R5G5B5A1, {TextureFormat::A1R5G5B5, 16, false, true}},
    {PixelFormat::ETC, "ETC", image::PF_ETC1, {TextureFormat::ETC1_RGB8, 4, true, false}},
};

const FormatRow *findRow(PixelFormat format) {
    const auto row = std::ranges::find(kFormats, format, &FormatRow::format);
    return row == std::end(kFormats) ? nullptr : row;
}

int getSideOfLevel(int side, int level) { return level < 31 ? std::max(1, side >> level) : 1; }

bool holdsItsLevels(std::span<const MipmapInfo> mipmaps, image::PixelFormat layout, int width, int height) {
    for (int level = 0; const MipmapInfo &mipmap : mipmaps) {
        const auto columns = uint32_t(getSideOfLevel(width, level)), rows = uint32_t(getSideOfLevel(height, level++));
        if (mipmap.address && int64_t(mipmap.len) < int64_t(layout.GetDataSize(columns, rows, 0))) return false;
    }
    return true;
}

// Shaders read a separate alpha from the red channel, which A8 lacks.
RefPtr<Texture2D> makeAlphaTexture(const image::ImageCompBlks &blocks) {
    const auto pyramid = blocks.HasAlphaPyramid() ? blocks.GetPyramid(true) : nullptr;
    if (!pyramid) return nullptr;
    const Configuration &device = *Configuration::getInstance();
    if (blocks.GetAlphaFormat() == image::PF_A8 && (device.supportsR8() || device.supportsL8()))
        pyramid->SetPixelFormat(device.supportsR8() ? image::PF_R8 : image::PF_L8);
    RefPtr<Texture2D> texture = makeRef<Texture2D>();
    return texture->initWithHalTexture(hal::g_currentRenderer->createTextureWithPyramid(pyramid)) ? texture : nullptr;
}

} // namespace

// --- Formats

PixelFormat Texture2D::getPixelFormatForTextureFormat(TextureFormat format) {
    for (const FormatRow &row : kFormats)
        if (row.info.textureFormat == format) return row.format;
    return PixelFormat::NONE;
}

int Texture2D::getBitsPerPixelForFormat(PixelFormat format) {
    const FormatRow *row = findRow(format);
    return row ? row->info.bpp : 0;
}

const char *Texture2D::getStringForFormat() const {
    const FormatRow *row = findRow(_pixelFormat);
    return row ? row->name : "";
}

// --- Creation

Texture2D::Texture2D() = default;
Texture2D::~Texture2D() = default;

void Texture2D::adopt(std::shared_ptr<hal::Texture2D> texture, PixelFormat format, int pixelsWide, int pixelsHigh) {
    _halTexture = std::move(texture);
    _pixelFormat = format;
    _pixelsWide = pixelsWide;
    _pixelsHigh = pixelsHigh;
    _hasPremultipliedAlpha = _hasMipmaps = false;
    _givenLayout = {};
    _antialiasEnabled = true;
    _region.reset();
    _shaderProgram = nullptr;
    setTexParameters({});
}

bool Texture2D::initWithData(const void *data, size_t dataLen, PixelFormat format, int pixelsWide, int pixelsHigh) {
    const MipmapInfo level{static_cast<const uint8_t *>(data), int(std::min<size_t>(dataLen, INT32_MAX))};
    return initWithMipmaps({&level, 1}, format, pixelsWide, pixelsHigh);
}

bool Texture2D::initWithMipmaps(std::span<const MipmapInfo> mipmaps, PixelFormat format, int pixelsWide,
                                int pixelsHigh) {
    const FormatRow *row = findRow(format);
    if (mipmaps.empty()) {
        logWithLevel(kLogDetail, "cocos2d: WARNING: mipmap number is less than 1");
        return false;
    }
    if (!row) {
        logWithLevel(kLogDetail, "cocos2d: WARNING: unsupported pixelformat: %lx", (unsigned long)uint32_t(format));
        return false;
    }
    if (!holdsItsLevels(mipmaps, row->layout, pixelsWide, pixelsHigh)) {
        logWithLevel(kLogError, "cocos2d: too few bytes for a texture of %d x %d pixels", pixelsWide, pixelsHigh);
        return false;
    }
    hal::Renderer &renderer = *hal::g_currentRenderer;
    const TextureFormat wanted = row->info.textureFormat;
    const TextureFormat had = renderer.isTextureFormatSupported(wanted) ? wanted : TextureFormat::A8R8G8B8;
    auto texture = renderer.createTexture(pixelsWide, pixelsHigh, had, mipmaps.size() > 1);
    if (!texture) return false;

    adopt(std::move(texture), format, pixelsWide, pixelsHigh);
    _hasMipmaps = mipmaps.size() > 1;
    if (row->layout != _halTexture->getPixelFormat()) _givenLayout = row->layout;
    for (int level = 0; level < int(mipmaps.size()); ++level)
        upload(level, 0, 0, getSideOfLevel(pixelsWide, level), getSideOfLevel(pixelsHigh, level),
               mipmaps[size_t(level)].address);
    return true;
}

bool Texture2D::initWithImage(Image *image, PixelFormat format) {
    if (!image || (!image->getPyramid() && !image->getBlockImage())) return false;
    const image::ImageCompBlks *blocks = image->getBlockImage().get();
    if (blocks) logWithLevel(kLogDetail, "cocos2d: compressed blocks should be used in MergedSpriteFrame");
    const std::shared_ptr<image::Pyramid> pyramid = blocks ? blocks->GetPyramid(false) : image->getPyramid();

    auto texture = hal::g_currentRenderer->createTextureWithPyramid(pyramid);
    int width = image->getWidth(), height = image->getHeight();
    if (texture) texture->getSize(&width, &height);
    adopt(std::move(texture), format, width, height);
    _hasMipmaps = pyramid && pyramid->GetLevelCount() > 1;
    if (blocks) {
        const image::CompBlksRegion &region = blocks->GetRegion();
        _region.emplace(region.borderX, region.borderY, region.contentWidth, region.contentHeight);
        _separateAlphaTexture = makeAlphaTexture(*blocks);
    }
    return true;
}

bool Texture2D::initWithHalTexture(std::shared_ptr<hal::Texture2D> texture) {
    if (!texture) return false;
    int width, height;
    texture->getSize(&width, &height);
    const PixelFormat format = getPixelFormatForTextureFormat(texture->getFormat());
    adopt(std::move(texture), format, width, height);
    return true;
}

bool Texture2D::initWithString(const std::string &text, const std::string &fontName, float fontSize,
                               const Size &dimensions, TextHAlignment hAlignment, TextVAlignment vAlignment) {
    const FontDefinition definition{fontName, truncateLength(fontSize), hAlignment, vAlignment, dimensions};
    return Device::getTextureDataForText(text, definition).moveInto(*this);
}

bool Texture2D::initWithImagePixelFormat(image::PixelFormat format, int pixelsWide, int pixelsHigh) {
    return initWithHalTexture(hal::g_currentRenderer->createTextureWithPixelFormat(pixelsWide, pixelsHigh, format));
}

bool Texture2D::updateWithData(const void *data, int offsetX, int offsetY, int width, int height) {
    if (!_halTexture || std::min({offsetX, offsetY, width, height}) < 0) return false;
    if (width > _pixelsWide - offsetX || height > _pixelsHigh - offsetY) return false;
    if (width && height) upload(0, offsetX, offsetY, width, height, data);
    return true;
}

void Texture2D::upload(int level, int x, int y, int width, int height, const void *data) {
    if (!data) return;
    std::shared_ptr<image::SurfaceData> converted;
    if (_givenLayout) {
        // Treats the pixels as one long row, which needs no padding. `bytes` does not own the data.
        const image::SharedBytes bytes(image::SharedBytes(), static_cast<uint8_t *>(const_cast<void *>(data)));
        const uint32_t rows = _givenLayout.IsCompressed() ? uint32_t(height) : 1;
        const auto given = image::SurfaceDataSharedMemory::Create(bytes, 0, _givenLayout,
                                                                  uint32_t(width) * uint32_t(height) / rows, rows, 0);
        converted = given ? given->Convert(_halTexture->getPixelFormat()) : nullptr;
    }
    _halTexture->updateRegion(level, x, y, width, height, converted ? converted->GetData() : data);
}

void Texture2D::releaseGLTexture() {
    _halTexture.reset();
    _region.reset();
}

// --- Properties

Size Texture2D::getContentSize() const {
    return getContentSizeInPixels() / Director::getInstance()->getContentScaleFactor();
}

std::string Texture2D::getDescription() const {
    return StringUtils::format("<Texture2D | Dimensions = %ld x %ld | Coordinates = (%.2f, %.2f)>", long(_pixelsWide),
                               long(_pixelsHigh), getMaxS(), getMaxT());
}

image::PixelFormat Texture2D::getHalPixelFormat() const {
    return _halTexture ? _halTexture->getPixelFormat() : image::PixelFormat();
}

image::PixelFormat Texture2D::getSeparateAlphaHalPixelFormat() const {
    return _separateAlphaTexture ? _separateAlphaTexture->getHalPixelFormat() : image::PixelFormat();
}

void Texture2D::setSeparateAlphaTexture(Texture2D *texture) {
    for (const Texture2D *each = texture; each; each = each->_separateAlphaTexture)
        if (each == this) return logWithLevel(kLogError, "cocos2d: a texture cannot be its own alpha texture");
    _separateAlphaTexture = texture;
}

// --- Sampling

void Texture2D::setTexParameters(const TexParams &params) {
    _texParams = params;
    if (_halTexture) _halTexture->setSamplerParameters(params.filter, params.wrapS, params.wrapT);
}

void Texture2D::setAntiAliased(bool on) {
    if (std::exchange(_antialiasEnabled, on) == on) return;
    setTexParameters(
        {on ? hal::TextureFilter::TRILINEAR : hal::TextureFilter::NEAREST, _texParams.wrapS, _texParams.wrapT});
}

void Texture2D::generateMipmap() {
    if (!_halTexture) return;
    _halTexture->generateMipmaps();
    _hasMipmaps = true;
}

GLProgram *Texture2D::getGLProgram() const {
    if (_shaderProgram || !_pixelsWide) return _shaderProgram;
    return GLProgramCache::getInstance()->getGLProgram(GLProgram::SHADER_NAME_POSITION_TEXTURE);
}

void Texture2D::setGLProgram(GLProgram *program) { _shaderProgram = program; }

} // namespace cocos2d
