#pragma once

#include "uikit/base/Color.h"
#include "uikit/hal/Buffers.h"
#include "uikit/hal/RenderStates.h"
#include "uikit/hal/Shader.h"
#include "uikit/hal/Texture2D.h"

#include <vector>

namespace kivo::image {
class Pyramid;
}

namespace cocos2d::hal {

enum class PrimitiveType : int32_t { POINTS, LINES, LINE_STRIP, TRIANGLES, TRIANGLE_STRIP, TRIANGLE_FAN };
enum ClearFlags : uint32_t { CLEAR_COLOR = 1, CLEAR_DEPTH = 2, CLEAR_STENCIL = 4 };

// Pixels of the current target, from its top left.
struct PixelRect {
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;
    bool operator==(const PixelRect &) const = default;
};

// The UI's only access to the graphics device. The engine implements it. Created objects belong to the caller, and are
// null if the creation fails. No function throws. Main thread only.
class Renderer {
public:
    // --- Capabilities ---

    virtual void getDeviceLimits(int *maxTextureSize, int *maxSamples) = 0;
    virtual bool isPixelFormatSupported(kivo::image::PixelFormat format) = 0;
    virtual bool isTextureFormatSupported(TextureFormat format) = 0;

    // --- Textures. Compressed ones have no storage until the first upload ---

    // An empty texture with one mipmap level.
    virtual std::shared_ptr<Texture2D> createTextureWithPixelFormat(int width, int height,
                                                                    kivo::image::PixelFormat format) = 0;
    // Uploads all mipmap levels, with the rows in the order given. Converts the pixels if the device does not support
    // the format.
    virtual std::shared_ptr<Texture2D>
    createTextureWithPyramid(const std::shared_ptr<kivo::image::Pyramid> &pyramid) = 0;
    // Always returns null.
    virtual std::shared_ptr<Texture2D> createNullTexture(int) = 0;
    // If the device supports only one of A8R8G8B8 and A8B8G8R8, the texture gets that one, so check its format.
    virtual std::shared_ptr<Texture2D> createTexture(int width, int height, TextureFormat format, bool mipmaps) = 0;
    // A texture that can be drawn to. A8R8G8B8 stands for the device's preferred 32-bit format.
    virtual std::shared_ptr<Texture2D> createRenderTexture(int width, int height, TextureFormat format,
                                                           bool mipmaps) = 0;

    // --- Buffers of `size` bytes. The initial data may be null ---

    virtual std::shared_ptr<VertexBuffer> createVertexBuffer(const void *initialData, int size) = 0;
    virtual std::shared_ptr<IndexBuffer> createIndexBuffer(const void *initialData, int size) = 0;
    virtual std::shared_ptr<BufferSlots> createBufferSlots(VertexLayout layout) = 0;

    // --- Shaders ---

    virtual HighLevelLanguage getShaderLanguage() = 0;
    virtual std::shared_ptr<Shader> createShader(ShaderStage stage) = 0;
    // Compiles the two shaders if necessary, and appends their constants to `out`. If they do not compile, logs an
    // error, appends nothing and returns false. Samplers may be missing: each reads the texture stage that its name
    // ends with.
    virtual bool queryShaderConstantInfo(const std::shared_ptr<Shader> &vertexShader,
                                         const std::shared_ptr<Shader> &pixelShader, std::vector<Uniform> *out) = 0;
    // Makes both shaders current and writes `size` bytes of a constant, but not more than it has. The pair of shaders
    // keeps the value. Does nothing if `info` or `data` is null or the constant has no location. Hot path.
    virtual void setShaderConstant(const std::shared_ptr<Shader> &vertexShader,
                                   const std::shared_ptr<Shader> &pixelShader, const Uniform *info, const void *data,
                                   size_t size) = 0;

    // --- Targets ---

    virtual std::shared_ptr<OffscreenRenderTarget> createOffscreenRenderTarget() = 0;
    // Null stands for the frame. Resets the viewport and the scissor rectangle to the whole target.
    virtual void setOffscreenRenderTarget(const std::shared_ptr<OffscreenRenderTarget> &target) = 0;
    // Null while draws go to the frame, or to another target of the engine.
    virtual std::shared_ptr<OffscreenRenderTarget> getOffscreenRenderTarget() = 0;
    // Size of the current target, in pixels.
    virtual void getTargetSize(int *width, int *height) = 0;
    // Returns the target's pixels as they would appear on the screen, top row first. Empty if they cannot be read.
    // Waits for the device.
    virtual std::vector<Color4B> readPixels(const std::shared_ptr<OffscreenRenderTarget> &target) = 0;
    // True if the top of a drawn picture is at the texture coordinate v = 1, not at 0 as in an uploaded one.
    virtual bool areRenderTexturesBottomUp() = 0;
    // Offset to add to x and y in clip space, multiplied by w. On devices that have the centers of pixels at 0, 1, 2
    // and so on, it moves everything by half a pixel, so that the centers are at 0.5, 1.5 and so on, as on all
    // other devices. Those return 0. Depends on the viewport. Hot path.
    virtual std::pair<float, float> getPixelShift() { return {0, 0}; }

    // --- Drawing with the current shaders, textures and states. The counts are primitives, not vertices ---

    virtual void clear(uint32_t flags, const Color4F &color, float depth, int stencil) = 0;
    // Hot path.
    virtual void drawPrimitives(PrimitiveType type, const std::shared_ptr<BufferSlots> &slots, int startVertex,
                                int primitiveCount) = 0;
    // Hot path.
    virtual void drawIndexedPrimitives(PrimitiveType type, const std::shared_ptr<BufferSlots> &slots,
                                       const std::shared_ptr<IndexBuffer> &indices, int startIndex,
                                       int primitiveCount) = 0;
    // Both take the fields of a PixelRect: y counts from the top. RasterState::scissorTest turns the scissor test on
    // and off.
    virtual void setViewport(int x, int y, int width, int height) = 0;
    virtual void setScissor(int x, int y, int width, int height) = 0;
    virtual PixelRect getScissor() = 0;
    // Always the same object.
    virtual const std::shared_ptr<RenderStates> &getRenderStates() = 0;

    virtual bool isBorderAddressSupported() = 0;
    virtual bool isSeparateAlphaBlendSupported() = 0;
    // The setting VBSize. It is stored, but has no effect here.
    virtual int getVBSize() = 0;
    virtual void setVBSize(int size) = 0;

protected:
    ~Renderer() = default;
};

// Not owned. Null until the UI starts.
inline Renderer *g_currentRenderer = nullptr;
inline void setCurrentRenderer(Renderer *renderer) { g_currentRenderer = renderer; }

} // namespace cocos2d::hal
