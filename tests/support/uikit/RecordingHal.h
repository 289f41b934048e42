#pragma once

#include "uikit/hal/Renderer.h"

#include <array>
#include <cstring>
#include <map>
#include <set>

namespace kivo::tests {

namespace hal = cocos2d::hal;

class RecordingHal;

// The objects of the recording renderer keep their contents in plain memory, where a test can look at them.

class RecordingHalTexture final : public hal::Texture2D, public std::enable_shared_from_this<RecordingHalTexture> {
public:
    RecordingHalTexture(int columns, int rows, image::PixelFormat pixelFormat)
        : width(columns), height(rows), format(pixelFormat) {}

    const int width, height;
    const image::PixelFormat format;
    bool renderable = false;
    std::vector<uint8_t> pixels;      // of level 0, without gaps; empty until something is written there
    std::vector<std::string> uploads; // "level 0 at 1,2: 4x4"
    hal::TextureFilter filter = hal::TextureFilter::TRILINEAR;
    hal::TextureWrap wrapS = hal::TextureWrap::CLAMP_TO_EDGE, wrapT = hal::TextureWrap::CLAMP_TO_EDGE;

    void getSize(int *outWidth, int *outHeight) const override { *outWidth = width, *outHeight = height; }
    hal::TextureFormat getFormat() const override;
    void update(int level, const void *data) override { updateRegion(level, 0, 0, 0, 0, data); }
    void updateRegion(int level, int x, int y, int columns, int rows, const void *data) override;
    void generateMipmaps() override {}
    void setSamplerParameters(hal::TextureFilter newFilter, hal::TextureWrap s, hal::TextureWrap t) override;
    void bind(int stage) override;
    image::PixelFormat getPixelFormat() const override { return format; }
};

template <class Interface>
class RecordingHalBuffer final : public Interface {
public:
    std::vector<uint8_t> bytes;
    int writes = 0;

    void release() override { valid_ = false; }
    bool isValid() const override { return valid_; }
    void *getNativeHandle() override { return valid_ ? this : nullptr; }
    bool update(int offset, int size, const void *data) override {
        void *place;
        return data && lock(offset, size, &place) && std::memcpy(place, data, size_t(size));
    }
    bool lock(int offset, int size, void **out) override {
        const bool fits = valid_ && offset >= 0 && size > 0 && size_t(offset) + size_t(size) <= bytes.size();
        writes += fits;
        return (*out = fits ? bytes.data() + offset : nullptr);
    }
    bool unlock() override { return true; }

private:
    bool valid_ = true;
};
using RecordingHalVertexBuffer = RecordingHalBuffer<hal::VertexBuffer>;
using RecordingHalIndexBuffer = RecordingHalBuffer<hal::IndexBuffer>;

// Its constants are the "uniform TYPE NAME;" of its text, without the samplers. A text with "#error" does not compile.
class RecordingHalShader final : public hal::Shader, public std::enable_shared_from_this<RecordingHalShader> {
public:
    explicit RecordingHalShader(hal::ShaderStage shaderStage) : stage(shaderStage) {}

    const hal::ShaderStage stage;
    std::string name, text;
    std::map<std::string, bool> defines;
    std::map<std::string, std::vector<float>> constants; // of a vertex shader: the values of its pair

    bool setSource(const std::string &source) override;
    bool loadFromFile(const std::string &path) override;
    void setName(const std::string &newName) override { name = newName; }
    void setDefine(const std::string &define, const std::string &value) override { defines[define] = value == "1"; }
    void use() override;
};

class RecordingHalTarget final : public hal::OffscreenRenderTarget {
public:
    std::shared_ptr<RecordingHalTexture> texture;

    bool setColorTexture(const std::shared_ptr<hal::Texture2D> &color) override;
};

// A render interface that draws nothing and remembers everything. It is the kit's current one for as long as it lives:
//
//     RecordingHal renderer(800, 600);
//     ...
//     ASSERT_EQ(renderer.draws.size(), 1u);
//     EXPECT_EQ(renderer.draws[0].getVertices<V3F_C4B_T2F>()[0].vertices.x, 10);
class RecordingHal final : public hal::Renderer {
public:
    // What the device has been told; a state that was changed in place and not sent is not here.
    struct State {
        hal::DepthState depth;
        hal::StencilState stencil;
        hal::BlendState blend;
        hal::RasterState raster;
        hal::PixelRect viewport, scissor;
        std::array<std::shared_ptr<RecordingHalTexture>, 8> textures;
        std::shared_ptr<RecordingHalShader> vertexShader, pixelShader;
        std::shared_ptr<RecordingHalTarget> target;
    };

    // A draw with everything that was set when it came.
    struct Draw : State {
        hal::PrimitiveType type;
        int primitiveCount;
        std::map<std::string, std::vector<float>> constants;
        std::vector<uint8_t> vertexBytes; // those that it uses, in their order: the indices are followed

        template <class Vertex>
        std::vector<Vertex> getVertices() const {
            std::vector<Vertex> vertices(vertexBytes.size() / sizeof(Vertex));
            std::memcpy(static_cast<void *>(vertices.data()), vertexBytes.data(), vertices.size() * sizeof(Vertex));
            return vertices;
        }
    };

    explicit RecordingHal(int width = 640, int height = 480);
    ~RecordingHal();
    // The one that lives.
    static RecordingHal &current();

    State state;
    std::vector<Draw> draws;
    // "clear 2", "viewport 0,0 640x480", "scissor 1,2 3x4", "target 64x64", "target frame", "draw 2", "supports 27"
    std::vector<std::string> calls;
    bool recording = true; // off: draws and calls are not kept and nothing is allocated for them, for measurements
    int drawCount = 0;     // counted either way, like the two below
    int buffersCreated = 0;
    int texturesCreated = 0;

    // --- How it behaves ---

    int frameWidth, frameHeight;
    int maxTextureSize = 4096;
    std::set<image::PixelFormat> unsupportedFormats;
    std::map<std::string, std::string> shaderFiles; // by the path as it is asked for
    bool hasKitShaders = true; // any other file below "common/" is there, too, with the uniforms of the kit's own

    // --- The interface ---

    void getDeviceLimits(int *size, int *maxSamples) override { *size = maxTextureSize, *maxSamples = 4; }
    bool isPixelFormatSupported(image::PixelFormat format) override { return !unsupportedFormats.contains(format); }
    bool isTextureFormatSupported(hal::TextureFormat format) override;
    std::shared_ptr<hal::Texture2D> createTextureWithPixelFormat(int width, int height,
                                                                 image::PixelFormat format) override;
    std::shared_ptr<hal::Texture2D> createTextureWithPyramid(const std::shared_ptr<image::Pyramid> &pyramid) override;
    std::shared_ptr<hal::Texture2D> createNullTexture(int) override { return nullptr; }
    std::shared_ptr<hal::Texture2D> createTexture(int width, int height, hal::TextureFormat format, bool) override;
    std::shared_ptr<hal::Texture2D> createRenderTexture(int width, int height, hal::TextureFormat format,
                                                        bool) override;
    std::shared_ptr<hal::VertexBuffer> createVertexBuffer(const void *initialData, int size) override;
    std::shared_ptr<hal::IndexBuffer> createIndexBuffer(const void *initialData, int size) override;
    std::shared_ptr<hal::BufferSlots> createBufferSlots(hal::VertexLayout layout) override;
    hal::HighLevelLanguage getShaderLanguage() override { return hal::HighLevelLanguage::GLSL; }
    std::shared_ptr<hal::Shader> createShader(hal::ShaderStage stage) override;
    bool queryShaderConstantInfo(const std::shared_ptr<hal::Shader> &vertexShader,
                                 const std::shared_ptr<hal::Shader> &pixelShader,
                                 std::vector<hal::Uniform> *out) override;
    void setShaderConstant(const std::shared_ptr<hal::Shader> &vertexShader,
                           const std::shared_ptr<hal::Shader> &pixelShader, const hal::Uniform *info, const void *data,
                           size_t size) override;
    std::shared_ptr<hal::OffscreenRenderTarget> createOffscreenRenderTarget() override;
    void setOffscreenRenderTarget(const std::shared_ptr<hal::OffscreenRenderTarget> &target) override;
    std::shared_ptr<hal::OffscreenRenderTarget> getOffscreenRenderTarget() override { return state.target; }
    void getTargetSize(int *width, int *height) override;
    // The bytes of the target's texture, which a test may fill.
    std::vector<cocos2d::Color4B> readPixels(const std::shared_ptr<hal::OffscreenRenderTarget> &target) override;
    bool areRenderTexturesBottomUp() override { return true; }
    void clear(uint32_t flags, const cocos2d::Color4F &, float, int) override { record("clear %u", flags); }
    void drawPrimitives(hal::PrimitiveType type, const std::shared_ptr<hal::BufferSlots> &slots, int startVertex,
                        int primitiveCount) override;
    void drawIndexedPrimitives(hal::PrimitiveType type, const std::shared_ptr<hal::BufferSlots> &slots,
                               const std::shared_ptr<hal::IndexBuffer> &indices, int startIndex,
                               int primitiveCount) override;
    void setViewport(int x, int y, int width, int height) override;
    void setScissor(int x, int y, int width, int height) override;
    hal::PixelRect getScissor() override { return state.scissor; }
    const std::shared_ptr<hal::RenderStates> &getRenderStates() override { return renderStates_; }
    bool isBorderAddressSupported() override { return false; }
    bool isSeparateAlphaBlendSupported() override { return true; }
    int getVBSize() override { return vbSize_; }
    void setVBSize(int size) override { vbSize_ = size; }

private:
    [[gnu::format(printf, 2, 3)]] void record(const char *format, ...);
    // A draw that leaves its buffers throws, and so fails the test.
    void recordDraw(hal::PrimitiveType type, hal::BufferSlots &slots, const RecordingHalIndexBuffer *indices, int first,
                    int primitiveCount);

    hal::Renderer *const previous_;
    const std::shared_ptr<hal::RenderStates> renderStates_;
    int vbSize_ = 0;
};

} // namespace kivo::tests
