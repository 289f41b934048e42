#pragma once

#include "uikit/base/Geometry.h"
#include "uikit/base/Ref.h"
#include "uikit/base/RefPtr.h"
#include "uikit/hal/Texture2D.h"

#include <optional>
#include <span>

namespace cocos2d {

class GLProgram;
class Image;
enum class TextHAlignment;
enum class TextVAlignment;

// One level of a picture, its rows without gaps and the top one first.
struct MipmapInfo {
    const uint8_t *address = nullptr;
    int len = 0; // bytes
};

// A picture on the device. It is empty until one of the `init` operations, each of which replaces what it held, clamps
// and filters trilinearly, and clears the premultiplied flag. Main thread only.
class Texture2D : public Ref {
public:
    // Scripts know these numbers. The letters of the 32-bit ones are in the order of the bytes.
    // clang-format off
    enum class PixelFormat {
        NONE = -1, AUTO, BGRA8888, RGBA8888, RGB888, RGB565, A8, I8, AI88, RGBA4444, RGB5A1, PVRTC4, PVRTC4A, PVRTC2,
        PVRTC2A, ETC, S3TC_DXT1, S3TC_DXT3, S3TC_DXT5, ATC_RGB, ATC_EXPLICIT_ALPHA, ATC_INTERPOLATED_ALPHA,
    };
    // clang-format on
    struct TexParams {
        hal::TextureFilter filter = hal::TextureFilter::TRILINEAR;
        hal::TextureWrap wrapS = hal::TextureWrap::CLAMP_TO_EDGE;
        hal::TextureWrap wrapT = hal::TextureWrap::CLAMP_TO_EDGE;
    };

    // NONE when there is none.
    static PixelFormat getPixelFormatForTextureFormat(hal::TextureFormat format);
    // 0 for a format without info.
    static int getBitsPerPixelForFormat(PixelFormat format);
    // What a texture of an image reports as its format; its pixels are the image's all the same.
    static void setDefaultAlphaPixelFormat(PixelFormat format) { s_defaultAlphaPixelFormat = format; }
    static PixelFormat getDefaultAlphaPixelFormat() { return s_defaultAlphaPixelFormat; }

    Texture2D();
    ~Texture2D() override;

    // --- Making it

    // Both are false, and change nothing, for an unknown format, too few bytes or a size that the device refuses. A
    // level without an address is left unwritten.
    bool initWithData(const void *data, size_t dataLen, PixelFormat format, int pixelsWide, int pixelsHigh);
    bool initWithMipmaps(std::span<const MipmapInfo> mipmaps, PixelFormat format, int pixelsWide, int pixelsHigh);
    // Of an image that the device cannot take it has the size, but no pixels.
    bool initWithImage(Image *image) { return initWithImage(image, s_defaultAlphaPixelFormat); }
    bool initWithImage(Image *image, PixelFormat format);
    bool initWithHalTexture(std::shared_ptr<hal::Texture2D> texture);
    // A white text as Device::getTextureDataForText draws it; all is in pixels. False when that gives nothing.
    bool initWithString(const std::string &text, const std::string &fontName, float fontSize, const Size &dimensions,
                        TextHAlignment hAlignment, TextVAlignment vAlignment);
    // Unwritten, to pack pictures into.
    bool initWithImagePixelFormat(kivo::image::PixelFormat format, int pixelsWide, int pixelsHigh);

    // In the format that it was made with. False without pixels on the device, and for a rectangle beside them.
    bool updateWithData(const void *data, int offsetX, int offsetY, int width, int height);
    // Lets go of the pixels; size, format and separate alpha stay.
    void releaseGLTexture();

    // --- Facts

    int getPixelsWide() const { return _pixelsWide; }
    int getPixelsHigh() const { return _pixelsHigh; }
    Size getContentSizeInPixels() const { return {float(_pixelsWide), float(_pixelsHigh)}; }
    Size getContentSize() const; // points
    float getMaxS() const { return _pixelsWide ? 1 : 0; }
    float getMaxT() const { return _pixelsHigh ? 1 : 0; }
    // Where the picture lies in a texture that has a border round it, as that of a block file has; in pixels.
    const std::optional<Rect> &getRegion() const { return _region; }
    // That region, or else the whole texture.
    Rect getPictureRect() const { return _region.value_or(Rect(Vec2::ZERO, getContentSizeInPixels())); }

    PixelFormat getPixelFormat() const { return _pixelFormat; }
    int getBitsPerPixelForFormat() const { return getBitsPerPixelForFormat(_pixelFormat); }
    // Empty for a format without a name.
    const char *getStringForFormat() const;
    bool hasMipmaps() const { return _hasMipmaps; }
    bool hasPremultipliedAlpha() const { return _hasPremultipliedAlpha; }
    void setPremultipliedAlpha(bool premultiplied) { _hasPremultipliedAlpha = premultiplied; }
    std::string getDescription() const;

    const std::shared_ptr<hal::Texture2D> &getHalTexture() const { return _halTexture; }
    // Both name no layout when there are no such pixels.
    kivo::image::PixelFormat getHalPixelFormat() const;
    kivo::image::PixelFormat getSeparateAlphaHalPixelFormat() const;

    // --- The alpha channel in a texture of its own, as its red

    Texture2D *getSeparateAlphaTexture() const { return _separateAlphaTexture; }
    // Refuses one whose own alpha leads back here: they would hold each other for good.
    void setSeparateAlphaTexture(Texture2D *texture);
    bool hasAlphaAtlas() const { return _separateAlphaTexture; }

    // --- Sampling

    void setTexParameters(const TexParams &params);
    bool isAntiAliased() const { return _antialiasEnabled; }
    void setAntiAliased(bool on);
    void setAliasTexParameters() { setAntiAliased(false); }
    void setAntiAliasTexParameters() { setAntiAliased(true); }
    void generateMipmap();

    // A texture does not draw itself; the program is only kept. "ShaderPositionTexture" unless another is set.
    GLProgram *getGLProgram() const;
    void setGLProgram(GLProgram *program);
    void drawAtPoint(const Vec2 &) {}
    void drawInRect(const Rect &) {}

private:
    void adopt(std::shared_ptr<hal::Texture2D> texture, PixelFormat format, int pixelsWide, int pixelsHigh);
    void upload(int level, int x, int y, int width, int height, const void *data);

    static inline PixelFormat s_defaultAlphaPixelFormat = PixelFormat::AUTO;

    std::shared_ptr<hal::Texture2D> _halTexture;
    RefPtr<Texture2D> _separateAlphaTexture;
    PixelFormat _pixelFormat = PixelFormat::AUTO;
    int _pixelsWide = 0;
    int _pixelsHigh = 0;
    TexParams _texParams;
    bool _hasPremultipliedAlpha = false;
    bool _hasMipmaps = false;
    bool _antialiasEnabled = true;
    kivo::image::PixelFormat _givenLayout; // of the pixels that it is given, where the device's differ from it
    std::optional<Rect> _region;
    RefPtr<GLProgram> _shaderProgram;
};

} // namespace cocos2d
