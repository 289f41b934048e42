#pragma once

#include "engine/kvimage/PixelFormat.h"

#include <memory>

namespace cocos2d::hal {

// The image library's format ids (kivo::image::PixelFormatFromId). Any of them may be passed; these have users here.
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

// Scripts know these numbers; any other leaves the setting as it is.
enum class TextureFilter : int32_t {
    NEAREST = 1,
    BILINEAR,    // within the nearest level
    TRILINEAR,   // between levels, too
    ANISOTROPIC, // the same
};
enum class TextureWrap : int32_t { REPEAT = 1, MIRRORED_REPEAT, CLAMP_TO_EDGE, CLAMP_TO_BORDER /* to the edge, too */ };

// Pixels on the device, and how they are sampled: at first trilinear and clamped.
class Texture2D {
public:
    virtual ~Texture2D() = default;

    virtual void getSize(int *width, int *height) const = 0;
    // UNKNOWN for a format without an id.
    virtual TextureFormat getFormat() const = 0;
    virtual void update(int level, const void *data) = 0;
    // Tightly packed pixels of the texture's format, which the caller may free right after. A width or height of 0
    // reaches to the level's edge. A compressed texture has one level, which every upload replaces as a whole.
    virtual void updateRegion(int level, int x, int y, int width, int height, const void *data) = 0;
    // Accepted and ignored.
    virtual void generateMipmaps() = 0;
    virtual void setSamplerParameters(TextureFilter filter, TextureWrap wrapS, TextureWrap wrapT) = 0;
    // Hot.
    virtual void bind(int stage) = 0;
    virtual kivo::image::PixelFormat getPixelFormat() const = 0;
};

// Somewhere to draw to other than the frame. It has neither depth nor stencil.
class OffscreenRenderTarget {
public:
    // One from createRenderTexture. Always true.
    virtual bool setColorTexture(const std::shared_ptr<Texture2D> &texture) = 0;

protected:
    ~OffscreenRenderTarget() = default;
};

} // namespace cocos2d::hal
