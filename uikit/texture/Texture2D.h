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

// One mipmap level, top row first, without gaps between the rows.
struct MipmapInfo {
    const uint8_t *address = nullptr;
    int len = 0; // bytes
};

// A texture on the device. It is empty until one of the `init` functions is called. Each of them replaces the old
// pixels, sets clamping and trilinear filtering, and clears the premultiplied flag. Main thread only.
class Texture2D : public Ref {
public:
    // Scripts use these numbers. The names of the 32-bit formats give the order of the bytes.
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

    // NONE if there is no matching format.
    static PixelFormat getPixelFormatForTextureFormat(hal::TextureFormat format);
    // 0 if the format is unknown.
    static int getBitsPerPixelForFormat(PixelFormat format);
    // The format that textures made from images report. It does not change their pixels.
    static void setDefaultAlphaPixelFormat(PixelFormat format) { s_defaultAlphaPixelFormat = format; }
    static PixelFormat getDefaultAlphaPixelFormat() { return s_defaultAlphaPixelFormat; }

    Texture2D();
    ~Texture2D() override;

    // --- Creation

    // Both return false and change nothing if the format is unknown, there are too few bytes, or the device refuses the
    // size. A level with a null address is not written.
    bool initWithData(const void *data, size_t dataLen, PixelFormat format, int pixelsWide, int pixelsHigh);
    bool initWithMipmaps(std::span<const MipmapInfo> mipmaps, PixelFormat format, int pixelsWide, int pixelsHigh);
    // If the device cannot take the image, the texture has the size, but no pixels.
    bool initWithImage(Image *image) { return initWithImage(image, s_defaultAlphaPixelFormat); }
    bool initWithImage(Image *image, PixelFormat format);
    bool initWithHalTexture(std::shared_ptr<hal::Texture2D> texture);
    // Draws a white text like Device::getTextureDataForText(). Lengths are in pixels. Returns false if the text gives
    // no picture.
    bool initWithString(const std::string &text, const std::string &fontName, float fontSize, const Size &dimensions,
                        TextHAlignment hAlignment, TextVAlignment vAlignment);
    // Creates a texture without content, to pack pictures into.
    bool initWithImagePixelFormat(kivo::image::PixelFormat format, int pixelsWide, int pixelsHigh);

    // `data` has the format that the texture was created with. Returns false if the texture has no pixels on the
    // device, or if the rectangle is not inside the texture.
    bool updateWithData(const void *data, int offsetX, int offsetY, int width, int height);
    // Releases the pixels. The size, format and separate alpha stay.
    void releaseGLTexture();

    // --- Properties

    int getPixelsWide() const { return _pixelsWide; }
    int getPixelsHigh() const { return _pixelsHigh; }
    Size getContentSizeInPixels() const { return {float(_pixelsWide), float(_pixelsHigh)}; }
    Size getContentSize() const; // points
    float getMaxS() const { return _pixelsWide ? 1 : 0; }
    float getMaxT() const { return _pixelsHigh ? 1 : 0; }
    // Position of the picture in a texture that has a border around it, as in a block file. In pixels.
    const std::optional<Rect> &getRegion() const { return _region; }
    // The region if there is one, otherwise the whole texture.
    Rect getPictureRect() const { return _region.value_or(Rect(Vec2::ZERO, getContentSizeInPixels())); }

    PixelFormat getPixelFormat() const { return _pixelFormat; }
    int getBitsPerPixelForFormat() const { return getBitsPerPixelForFormat(_pixelFormat); }
    // Empty if the format has no name.
    const char *getStringForFormat() const;
    bool hasMipmaps() const { return _hasMipmaps; }
    bool hasPremultipliedAlpha() const { return _hasPremultipliedAlpha; }
    void setPremultipliedAlpha(bool premultiplied) { _hasPremultipliedAlpha = premultiplied; }
    std::string getDescription() const;

    const std::shared_ptr<hal::Texture2D> &getHalTexture() const { return _halTexture; }
    // Both return an empty format if there are no such pixels.
    kivo::image::PixelFormat getHalPixelFormat() const;
    kivo::image::PixelFormat getSeparateAlphaHalPixelFormat() const;

    // --- A separate texture for the alpha channel, which is stored in its red channel

    Texture2D *getSeparateAlphaTexture() const { return _separateAlphaTexture; }
    // This texture stays until another one replaces it, even if the texture gets new pixels. A block file replaces it
    // with its own alpha, or with none.
    // Logs an error and does nothing if the separate alpha of `texture` leads back to this texture, because they would
    // keep each other alive.
    void setSeparateAlphaTexture(Texture2D *texture);
    bool hasAlphaAtlas() const { return _separateAlphaTexture; }

    // --- Sampling

    void setTexParameters(const TexParams &params);
    bool isAntiAliased() const { return _antialiasEnabled; }
    void setAntiAliased(bool on);
    void setAliasTexParameters() { setAntiAliased(false); }
    void setAntiAliasTexParameters() { setAntiAliased(true); }
    void generateMipmap();

    // Textures do not draw themselves, so the program is only stored. The default is "ShaderPositionTexture".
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
    kivo::image::PixelFormat _givenLayout; // format of uploaded data; empty if the device uses the same
    std::optional<Rect> _region;
    RefPtr<GLProgram> _shaderProgram;
};

} // namespace cocos2d
