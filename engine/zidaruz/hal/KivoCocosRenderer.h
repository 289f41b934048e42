#pragma once

#include "uikit/hal/Renderer.h"

namespace kivo::rm {
class KVRenderTarget;
}

namespace kivo::zidaruz {

namespace hal = cocos2d::hal;

class KivoCocosOffscreenRenderTarget;

// Implements the UI kit's render interface with the engine's current device. It only issues device calls: the engine
// manages the frame and its target. It holds no device objects, so a device reset does not affect it. Main thread only.
class KivoCocosRenderer final : public hal::Renderer {
public:
    // Sets the only instance as the kit's current renderer. The device must already exist.
    static void install();
    // Call before the device is destroyed. Releases the compiled pairs of all remaining shaders.
    static void releaseAll();

    void getDeviceLimits(int *maxTextureSize, int *maxSamples) override;
    bool isPixelFormatSupported(image::PixelFormat format) override;
    bool isTextureFormatSupported(hal::TextureFormat format) override;

    std::shared_ptr<hal::Texture2D> createTextureWithPixelFormat(int width, int height,
                                                                 image::PixelFormat format) override;
    std::shared_ptr<hal::Texture2D> createTextureWithPyramid(const std::shared_ptr<image::Pyramid> &pyramid) override;
    std::shared_ptr<hal::Texture2D> createNullTexture(int) override { return nullptr; }
    std::shared_ptr<hal::Texture2D> createTexture(int width, int height, hal::TextureFormat format,
                                                  bool mipmaps) override;
    std::shared_ptr<hal::Texture2D> createRenderTexture(int width, int height, hal::TextureFormat format,
                                                        bool mipmaps) override;

    std::shared_ptr<hal::VertexBuffer> createVertexBuffer(const void *initialData, int size) override;
    std::shared_ptr<hal::IndexBuffer> createIndexBuffer(const void *initialData, int size) override;
    std::shared_ptr<hal::BufferSlots> createBufferSlots(hal::VertexLayout layout) override;

    hal::HighLevelLanguage getShaderLanguage() override;
    std::shared_ptr<hal::Shader> createShader(hal::ShaderStage stage) override;
    bool queryShaderConstantInfo(const std::shared_ptr<hal::Shader> &vertexShader,
                                 const std::shared_ptr<hal::Shader> &pixelShader,
                                 std::vector<hal::Uniform> *out) override;
    void setShaderConstant(const std::shared_ptr<hal::Shader> &vertexShader,
                           const std::shared_ptr<hal::Shader> &pixelShader, const hal::Uniform *info, const void *data,
                           size_t size) override;

    std::shared_ptr<hal::OffscreenRenderTarget> createOffscreenRenderTarget() override;
    void setOffscreenRenderTarget(const std::shared_ptr<hal::OffscreenRenderTarget> &target) override;
    std::shared_ptr<hal::OffscreenRenderTarget> getOffscreenRenderTarget() override;
    void getTargetSize(int *width, int *height) override;
    std::vector<cocos2d::Color4B> readPixels(const std::shared_ptr<hal::OffscreenRenderTarget> &target) override;
    bool areRenderTexturesBottomUp() override;
    std::pair<float, float> getPixelShift() override;

    void clear(uint32_t flags, const cocos2d::Color4F &color, float depth, int stencil) override;
    void drawPrimitives(hal::PrimitiveType type, const std::shared_ptr<hal::BufferSlots> &slots, int startVertex,
                        int primitiveCount) override;
    void drawIndexedPrimitives(hal::PrimitiveType type, const std::shared_ptr<hal::BufferSlots> &slots,
                               const std::shared_ptr<hal::IndexBuffer> &indices, int startIndex,
                               int primitiveCount) override;
    void setViewport(int x, int y, int width, int height) override;
    void setScissor(int x, int y, int width, int height) override;
    hal::PixelRect getScissor() override;
    const std::shared_ptr<hal::RenderStates> &getRenderStates() override { return renderStates_; }

    bool isBorderAddressSupported() override;
    bool isSeparateAlphaBlendSupported() override;
    int getVBSize() override { return vbSize_; }
    void setVBSize(int size) override { vbSize_ = size; }

private:
    KivoCocosRenderer();

    const std::shared_ptr<hal::RenderStates> renderStates_;
    std::weak_ptr<KivoCocosOffscreenRenderTarget> offscreenTarget_; // the one that was bound last
    std::weak_ptr<rm::KVRenderTarget> frameTarget_;                 // the one that it replaced
    int vbSize_ = 0;
};

} // namespace kivo::zidaruz
