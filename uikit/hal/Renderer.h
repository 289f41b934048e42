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

// The only way from the kit to the graphics device; the engine implements it. What it creates is the caller's, and an
// empty pointer when it fails. Nothing throws. Main thread only.
class Renderer {
public:
    // --- Facts ---

    virtual void getDeviceLimits(int *maxTextureSize, int *maxSamples) = 0;
    virtual bool isPixelFormatSupported(kivo::image::PixelFormat format) = 0;
    virtual bool isTextureFormatSupported(TextureFormat format) = 0;

    // --- Textures: one of a compressed format has no storage until its first upload ---

    // Empty, of one level.
    virtual std::shared_ptr<Texture2D> createTextureWithPixelFormat(int width, int height,
                                                                    kivo::image::PixelFormat format) = 0;
    // With all levels, their rows as they lie; converted when the device lacks the format.
    virtual std::shared_ptr<Texture2D>
    createTextureWithPyramid(const std::shared_ptr<kivo::image::Pyramid> &pyramid) = 0;
    // Always empty.
    virtual std::shared_ptr<Texture2D> createNullTexture(int) = 0;
    // Of A8R8G8B8 and A8B8G8R8 it takes the other when the device lacks the one: look at the texture's format.
    virtual std::shared_ptr<Texture2D> createTexture(int width, int height, TextureFormat format, bool mipmaps) = 0;
    // To be drawn to. A8R8G8B8 stands for the 32-bit format that the device likes best.
    virtual std::shared_ptr<Texture2D> createRenderTexture(int width, int height, TextureFormat format,
                                                           bool mipmaps) = 0;

    // --- Buffers: of `size` bytes, and the data may be null ---

    virtual std::shared_ptr<VertexBuffer> createVertexBuffer(const void *initialData, int size) = 0;
    virtual std::shared_ptr<IndexBuffer> createIndexBuffer(const void *initialData, int size) = 0;
    virtual std::shared_ptr<BufferSlots> createBufferSlots(VertexLayout layout) = 0;

    // --- Shaders ---

    virtual HighLevelLanguage getShaderLanguage() = 0;
    virtual std::shared_ptr<Shader> createShader(ShaderStage stage) = 0;
    // Compiles the pair unless it is compiled, and appends its constants. False, with nothing appended and a line in
    // the log, when it does not compile. Samplers need not be listed: each reads the stage that its name ends in.
    virtual bool queryShaderConstantInfo(const std::shared_ptr<Shader> &vertexShader,
                                         const std::shared_ptr<Shader> &pixelShader, std::vector<Uniform> *out) = 0;
    // Makes both shaders current and writes `size` bytes of a constant, at most all of it. The pair keeps the value.
    // Does nothing without a record, a location or data. Hot.
    virtual void setShaderConstant(const std::shared_ptr<Shader> &vertexShader,
                                   const std::shared_ptr<Shader> &pixelShader, const Uniform *info, const void *data,
                                   size_t size) = 0;

    // --- Targets ---

    virtual std::shared_ptr<OffscreenRenderTarget> createOffscreenRenderTarget() = 0;
    // Empty: the frame. Viewport and scissor rectangle become the whole target.
    virtual void setOffscreenRenderTarget(const std::shared_ptr<OffscreenRenderTarget> &target) = 0;
    // Empty while draws go elsewhere.
    virtual std::shared_ptr<OffscreenRenderTarget> getOffscreenRenderTarget() = 0;
    // Of where draws go, in pixels.
    virtual void getTargetSize(int *width, int *height) = 0;
    // The target's picture as it would stand on the screen, top row first; empty when it cannot be read. Waits for the
    // device.
    virtual std::vector<Color4B> readPixels(const std::shared_ptr<OffscreenRenderTarget> &target) = 0;
    // The top of what was drawn lies at the texture coordinate v = 1, not at 0 as in an uploaded picture.
    virtual bool areRenderTexturesBottomUp() = 0;
    // What to add to x and y in clip space, so that the middles of the viewport's pixels lie at halves. Hot.
    virtual std::pair<float, float> getPixelShift() { return {0, 0}; }

    // --- Drawing: with the current shaders, textures and states. The counts are of primitives, not of vertices ---

    virtual void clear(uint32_t flags, const Color4F &color, float depth, int stencil) = 0;
    // Hot.
    virtual void drawPrimitives(PrimitiveType type, const std::shared_ptr<BufferSlots> &slots, int startVertex,
                                int primitiveCount) = 0;
    // Hot.
    virtual void drawIndexedPrimitives(PrimitiveType type, const std::shared_ptr<BufferSlots> &slots,
                                       const std::shared_ptr<IndexBuffer> &indices, int startIndex,
                                       int primitiveCount) = 0;
    // Both as a PixelRect: y counts from the top. RasterState::scissorTest switches the test.
    virtual void setViewport(int x, int y, int width, int height) = 0;
    virtual void setScissor(int x, int y, int width, int height) = 0;
    virtual PixelRect getScissor() = 0;
    // Always the same object.
    virtual const std::shared_ptr<RenderStates> &getRenderStates() = 0;

    virtual bool isBorderAddressSupported() = 0;
    virtual bool isSeparateAlphaBlendSupported() = 0;
    // The setting VBSize, which is only kept here.
    virtual int getVBSize() = 0;
    virtual void setVBSize(int size) = 0;

protected:
    ~Renderer() = default;
};

// Borrowed; null until the UI starts.
inline Renderer *g_currentRenderer = nullptr;
inline void setCurrentRenderer(Renderer *renderer) { g_currentRenderer = renderer; }

} // namespace cocos2d::hal
