#pragma once

#include "engine/kvimage/PixelFormat.h"

#include <memory>

namespace cocos2d::hal {

// Format ids of the image library (see kivo::image::PixelFormatFromId). All of them are accepted; this list contains
// those that the UI uses.
enum class TextureFormat : int32_t {
    UNKNOWN = 0,
    R8G8B8 = 1,
    A8R8G8B8 = 2, // in memory B, G, R, A
    R5G6B5 = 3,
    A1R5G5B5 = 4,
    A8 = 5,
    L8 = 6,
    A4R4G4B4 = 9,
    A8L8 = 11,
    DXT1 = 27,
    DXT3 = 28,
    DXT5 = 29,
    PVRTC_RGB2 = 30,
    PVRTC_RGBA2 = 31,
    PVRTC_RGB4 = 32,
    PVRTC_RGBA4 = 33,
    ETC1_RGB8 = 34,
    A8B8G8R8 = 36, // in memory R, G, B, A
};

// Scripts use these numbers. Unknown ones leave the setting as it is.
enum class TextureFilter : int32_t {
    NEAREST = 1,
    BILINEAR,    // within the nearest mipmap level
    TRILINEAR,   // also between levels
    ANISOTROPIC, // same as TRILINEAR
};
enum class TextureWrap : int32_t { REPEAT = 1, MIRRORED_REPEAT, CLAMP_TO_EDGE, CLAMP_TO_BORDER /* to the edge, too */ };

// A texture on the device, and its sampler settings. The defaults are trilinear filtering and clamping.
class Texture2D {
public:
    virtual ~Texture2D() = default;

    virtual void getSize(int *width, int *height) const = 0;
    // UNKNOWN if the format has no id.
    virtual TextureFormat getFormat() const = 0;
    virtual void update(int level, const void *data) = 0;
    // `data` is tightly packed in the texture's format, and may be freed after the call. A width or height of 0 extends
    // to the edge of the level. A compressed texture has one level, and each upload replaces all of it.
    virtual void updateRegion(int level, int x, int y, int width, int height, const void *data) = 0;
    // Accepted and ignored.
    virtual void generateMipmaps() = 0;
    virtual void setSamplerParameters(TextureFilter filter, TextureWrap wrapS, TextureWrap wrapT) = 0;
    // Hot path.
    virtual void bind(int stage) = 0;
    virtual kivo::image::PixelFormat getPixelFormat() const = 0;
};

// A target to draw to instead of the frame. It has no depth or stencil buffer.
class OffscreenRenderTarget {
public:
    // The texture must come from createRenderTexture(). Always returns true.
    virtual bool setColorTexture(const std::shared_ptr<Texture2D> &texture) = 0;

protected:
    ~OffscreenRenderTarget() = default;
};

} // namespace cocos2d::hal
