#pragma once

#include "uikit/hal/Renderer.h"

#include <array>
#include <cstring>
#include <map>
#include <set>

namespace kivo::tests {

namespace hal = cocos2d::hal;

class RecordingHal;

// The objects of the recording renderer. They keep their contents in main memory, where tests can check them.

class RecordingHalTexture final : public hal::Texture2D, public std::enable_shared_from_this<RecordingHalTexture> {
public:
    RecordingHalTexture(int columns, int rows, image::PixelFormat pixelFormat)
        : width(columns), height(rows), format(pixelFormat) {}

    const int width, height;
    const image::PixelFormat format;
    bool renderable = false;
    std::vector<uint8_t> pixels;      // level 0, without padding; empty until it is written for the first time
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

// The constants are all "uniform TYPE NAME;" in the shader's text, except samplers. A text with "#error" does not
// compile.
class RecordingHalShader final : public hal::Shader, public std::enable_shared_from_this<RecordingHalShader> {
public:
    explicit RecordingHalShader(hal::ShaderStage shaderStage) : stage(shaderStage) {}

    const hal::ShaderStage stage;
    std::string name, text;
    std::map<std::string, bool> defines;
    std::map<std::string, std::vector<float>> constants; // of the whole program; only the vertex shader has them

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

// A render interface that draws nothing and records everything. It is the UI kit's current renderer as long as the
// object exists:
//
//     RecordingHal renderer(800, 600);
//     ...
//     ASSERT_EQ(renderer.draws.size(), 1u);
//     EXPECT_EQ(renderer.draws[0].getVertices<V3F_C4B_T2F>()[0].vertices.x, 10);
class RecordingHal final : public hal::Renderer {
public:
    // The states that the device has received. States that were changed but not sent yet are not included.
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

    // A draw call, with all states that were set at that time.
    struct Draw : State {
        hal::PrimitiveType type;
        int primitiveCount;
        std::map<std::string, std::vector<float>> constants;
        std::vector<uint8_t> vertexBytes; // only the vertices that are drawn, in the order of the indices

        template <class Vertex>
        std::vector<Vertex> getVertices() const {
            std::vector<Vertex> vertices(vertexBytes.size() / sizeof(Vertex));
            std::memcpy(static_cast<void *>(vertices.data()), vertexBytes.data(), vertices.size() * sizeof(Vertex));
            return vertices;
        }
    };

    explicit RecordingHal(int width = 640, int height = 480);
    ~RecordingHal();
    // Returns the existing object.
    static RecordingHal &current();

    State state;
    std::vector<Draw> draws;
    // For example "clear 2", "viewport 0,0 640x480", "scissor 1,2 3x4", "target 64x64", "target frame", "draw 2",
    // "supports 27".
    std::vector<std::string> calls;
    bool recording = true; // false: does not record draws and calls, and allocates nothing for them. For measurements
    int drawCount = 0;     // this and the next two also count when `recording` is false
    int buffersCreated = 0;
    int texturesCreated = 0;

    // --- Settings ---

    int frameWidth, frameHeight;
    int maxTextureSize = 4096;
    std::set<image::PixelFormat> unsupportedFormats;
    std::map<std::string, std::string> shaderFiles; // source text by path, as the code under test spells it
    bool hasKitShaders = true; // all other files in "common/" exist too, with the uniforms of the kit's own shaders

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
    // Returns the bytes of the target's texture. Tests can set them.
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
    // Throws if the draw reads beyond its buffers, which fails the test.
    void recordDraw(hal::PrimitiveType type, hal::BufferSlots &slots, const RecordingHalIndexBuffer *indices, int first,
                    int primitiveCount);

    hal::Renderer *const previous_;
    const std::shared_ptr<hal::RenderStates> renderStates_;
    int vbSize_ = 0;
};

} // namespace kivo::tests
