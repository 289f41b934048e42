/*
 * Implements a renderer in main memory that notes what it is told instead of drawing. Setters and
 * bind calls update the shared RecordingHal::state, and recordDraw copies that state, the vertex
 * shader's constants and the bytes of the drawn vertices into a new Draw. Textures, shaders and
 * render states reach the renderer through RecordingHal::current(), so they need a living
 * RecordingHal as the current renderer. Objects passed in are cast without a check and must have
 * been created by this kind of renderer. Switching `recording` off stops the logs, but states are
 * still tracked and objects still counted.
 */
#include "tests/support/uikit/RecordingHal.h"

#include "engine/kvimage/FormatTables.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/Surface.h"

#include <algorithm>
#include <cstdarg>
#include <sstream>
#include <stdexcept>

namespace kivo::tests {

namespace {

// Separates the states that callers edit in the inherited records from those the device has
// received. An edit shows up in RecordingHal::state only after the matching setter runs.
class States final : public hal::RenderStates {
public:
    void setDepthState(const hal::DepthState *given) override { send(given, depth, sent().depth); }
    void setStencilState(const hal::StencilState *given) override { send(given, stencil, sent().stencil); }
    void setBlendState(const hal::BlendState *given) override { send(given, blend, sent().blend); }
    void setRasterState(const hal::RasterState *given) override { send(given, raster, sent().raster); }

private:
    static RecordingHal::State &sent() { return RecordingHal::current().state; }
    template <class Record>
    static void send(const Record *given, Record &stored, Record &device) {
        // With null, the stored record is assigned to itself and sent as it is, which is how edits
        // made directly in it reach the device. Otherwise the given record replaces both copies.
        device = stored = given ? *given : stored;
    }
};

class Slots final : public hal::BufferSlots {
public:
    // The stride is the size of one vertex in bytes, and recordDraw cuts the vertex buffer into
    // pieces of this size. Layouts other than the named one count as 20 bytes, so a layout of
    // another size needs its own case here.
    explicit Slots(hal::VertexLayout layout)
        : stride(layout == hal::VertexLayout::POSITION3_COLOR_TEXCOORD ? 24 : 20) {}

    const size_t stride;
    std::shared_ptr<RecordingHalVertexBuffer> vertices;

    bool setVertexBuffer(int stream, const std::shared_ptr<hal::VertexBuffer> &buffer) override {
        // There is one stream, number 0. A buffer for another stream is dropped and reported with
        // false.
        if (stream == 0) vertices = std::static_pointer_cast<RecordingHalVertexBuffer>(buffer);
        return stream == 0;
    }
    int getStreamCount() const override { return 1; }
};

template <class Buffer>
std::shared_ptr<Buffer> makeBuffer(const void *initialData, int size) {
    auto buffer = std::make_shared<Buffer>();
    // Resizing fills the buffer with zeros, so a buffer created without initial data has defined
    // contents.
    buffer->bytes.resize(size_t(size));
    if (initialData && size) std::memcpy(buffer->bytes.data(), initialData, size_t(size));
    return buffer;
}

// Returns how many vertices a draw reads. The pairs are indexed by the value of the primitive
// type, so their order must follow the enumerators. With the pair {1, 2}, 2 primitives need 2 * 1
// + 2 = 4 vertices; with {3, 0} they need 6. Zero primitives are handled apart, because the fixed
// part would otherwise still ask for vertices.
int countVertices(hal::PrimitiveType type, int primitives) {
    constexpr std::pair<int, int> kEachAndOnce[] = {{1, 0}, {2, 0}, {1, 1}, {3, 0}, {1, 2}, {1, 2}};
    const auto [each, once] = kEachAndOnce[size_t(type)];
    return primitives > 0 ? primitives * each + once : 0;
}

// Finds uniforms by splitting the text into words, not by parsing GLSL: the word after "uniform"
// is taken as the type and the next one as the name.
void listUniforms(std::string text, std::vector<hal::Uniform> &uniforms) {
    using enum hal::ConstantType;
    static const std::map<std::string, hal::ConstantType> kTypes = {
        {"float", FLOAT},   {"vec2", FLOAT2},   {"vec3", FLOAT3},   {"vec4", FLOAT4},
        {"mat2", FLOAT2X2}, {"mat3", FLOAT3X3}, {"mat4", FLOAT4X4}, {"int", INT}};
    // Frees the name from its semicolon and also separates declarations written without a space,
    // as in "u_color;uniform".
    std::ranges::replace(text, ';', ' ');
    std::istringstream words(text);
    for (std::string word, type, name; words >> word;) {
        if (word != "uniform" || !(words >> type >> name) || type.starts_with("sampler")) continue;
        // A uniform declared in both the vertex and the pixel shader belongs to the program once,
        // so the second declaration is skipped.
        if (std::ranges::count(uniforms, name, &hal::Uniform::name)) continue;
        // Numbering starts at 1, because setShaderConstant ignores a uniform with location 0.
        // Types not in the table are kept as OTHER.
        uniforms.push_back({name, 1, kTypes.contains(type) ? kTypes.at(type) : OTHER, int(uniforms.size()) + 1});
    }
}

// Returns source text that declares the uniforms of the kit's own shader with this name.
std::string declareUniforms(const RecordingHalShader &shader) {
    // Name parts add up: a name with "label" and "outline" but without ".vs" yields u_textColor
    // and u_effectColor, and ".vs" adds one matrix. The defines are read here too, so they have to
    // be set before the file is loaded.
    auto says = [&](const char *part) { return shader.name.find(part) != std::string::npos; };
    std::string text;
    if (says(".vs"))
        text = says("nomvp") || shader.defines.contains("USE_NO_MV") ? "uniform mat4 CC_PMatrix;"
                                                                     : "uniform mat4 CC_MVPMatrix;";
    if (says("ucolor")) text += "uniform vec4 u_color;";
    if (says("alphatest")) text += "uniform float CC_alpha_value;";
    if (says("label")) text += "uniform vec4 u_textColor;";
    if (says("outline") || says("glow")) text += "uniform vec4 u_effectColor;";
    return text;
}

RecordingHalShader &own(const std::shared_ptr<hal::Shader> &shader) {
    return static_cast<RecordingHalShader &>(*shader);
}

} // namespace

// --- Textures, shaders, and targets

hal::TextureFormat RecordingHalTexture::getFormat() const { return hal::TextureFormat(image::PixelFormatToId(format)); }

void RecordingHalTexture::updateRegion(int level, int x, int y, int columns, int rows, const void *data) {
    if (!data) return;
    // Zero columns or rows mean the rest of the level. For a width of 100, level 2 is 25 wide, so
    // x = 5 leaves 20 columns. The maximum keeps small levels at 1 pixel, for example 100 >> 7 =
    // 0.
    if (!columns) columns = std::max(1, width >> level) - x;
    if (!rows) rows = std::max(1, height >> level) - y;
    if (RecordingHal::current().recording)
        uploads.push_back("level " + std::to_string(level) + " at " + std::to_string(x) + "," + std::to_string(y) +
                          ": " + std::to_string(columns) + "x" + std::to_string(rows));
    // Smaller levels leave a trace only in `uploads`; `pixels` holds level 0 alone.
    if (level != 0) return;
    if (x < 0 || y < 0 || x + columns > width || y + rows > height) throw std::out_of_range("upload beside a texture");
    const auto *bytes = static_cast<const uint8_t *>(data);
    if (format.IsCompressed())
        return pixels.assign(bytes, bytes + format.GetDataSize(uint32_t(columns), uint32_t(rows), 0));
    const size_t pixelSize = format.GetPitch(1, 0), rowSize = pixelSize * size_t(columns);
    // The first write allocates the whole level, filled with zeros; later calls keep the size and
    // contents.
    pixels.resize(pixelSize * size_t(width) * size_t(height));
    // Source rows are packed without padding, while the target rows are `width` pixels apart. With
    // 4-byte pixels and a width of 8, the first row at (2, 1) starts at byte (1 * 8 + 2) * 4 = 40.
    for (int row = 0; row < rows; ++row)
        std::memcpy(&pixels[size_t((y + row) * width + x) * pixelSize], bytes + size_t(row) * rowSize, rowSize);
}

void RecordingHalTexture::setSamplerParameters(hal::TextureFilter newFilter, hal::TextureWrap s, hal::TextureWrap t) {
    std::tie(filter, wrapS, wrapT) = std::tuple(newFilter, s, t);
}

void RecordingHalTexture::bind(int stage) {
    auto &textures = RecordingHal::current().state.textures;
    // Stages outside the array are ignored; a negative one turns into a huge size_t and fails the
    // same test. shared_from_this requires that a shared_ptr owns the texture.
    if (size_t(stage) < textures.size() && textures[size_t(stage)].get() != this)
        textures[size_t(stage)] = shared_from_this();
}

// Accepts any text; an "#error" in it is reported later by queryShaderConstantInfo. Old constants
// are dropped because they belong to the old source.
bool RecordingHalShader::setSource(const std::string &source) {
    text = source;
    constants.clear();
    return true;
}

bool RecordingHalShader::loadFromFile(const std::string &path) {
    const auto &files = RecordingHal::current().shaderFiles;
    const bool isStandIn =
        !files.contains(path) && RecordingHal::current().hasKitShaders && path.starts_with("common/");
    if (!files.contains(path) && !isStandIn) return false;
    // Has to be set before declareUniforms runs, which chooses the uniforms by this name. A failed
    // load returns earlier and leaves name and text as they were.
    name = path;
    return setSource(isStandIn ? declareUniforms(*this) : files.at(path));
}

void RecordingHalShader::use() {
    RecordingHal::State &state = RecordingHal::current().state;
    auto &current = stage == hal::ShaderStage::VERTEX ? state.vertexShader : state.pixelShader;
    if (current.get() != this) current = shared_from_this();
}

bool RecordingHalTarget::setColorTexture(const std::shared_ptr<hal::Texture2D> &color) {
    texture = std::static_pointer_cast<RecordingHalTexture>(color);
    return true;
}

// --- The renderer

RecordingHal::RecordingHal(int width, int height)
    : frameWidth(width), frameHeight(height), previous_(hal::g_currentRenderer),
      renderStates_(std::make_shared<States>()) {
    state.viewport = state.scissor = {0, 0, width, height};
    // The renderer that was current before is already saved in previous_, and the destructor puts
    // it back. Nested objects therefore have to be destroyed in reverse order.
    hal::setCurrentRenderer(this);
}

RecordingHal::~RecordingHal() { hal::setCurrentRenderer(previous_); }
RecordingHal &RecordingHal::current() { return static_cast<RecordingHal &>(*hal::g_currentRenderer); }

void RecordingHal::record(const char *format, ...) {
    if (!recording) return;
    char text[100];
    va_list arguments;
    va_start(arguments, format);
    // Longer texts are cut to 99 characters plus the terminating zero.
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    calls.push_back(text);
}

bool RecordingHal::isTextureFormatSupported(hal::TextureFormat format) {
    record("supports %d", int(format));
    return isPixelFormatSupported(image::PixelFormatFromId(int(format)));
}

std::shared_ptr<hal::Texture2D> RecordingHal::createTextureWithPixelFormat(int width, int height,
                                                                           image::PixelFormat format) {
    // Failed requests return null and are not counted in texturesCreated.
    if (std::min(width, height) <= 0 || std::max(width, height) > maxTextureSize) return nullptr;
    ++texturesCreated;
    return std::make_shared<RecordingHalTexture>(width, height, format);
}

std::shared_ptr<hal::Texture2D> RecordingHal::createTextureWithPyramid(const std::shared_ptr<image::Pyramid> &pyramid) {
    const std::shared_ptr<image::Surface> top = pyramid ? pyramid->GetSurface(0) : nullptr;
    if (!top || !isPixelFormatSupported(top->GetPixelFormat())) return nullptr;
    const image::SurfaceData &data = *top->GetData();
    auto texture = createTextureWithPixelFormat(int(data.GetWidth()), int(data.GetHeight()), data.GetPixelFormat());
    if (!texture) return nullptr;
    auto &pixels = static_cast<RecordingHalTexture &>(*texture).pixels;
    // The size of a row without padding, or 0 for formats that have no rows of single pixels;
    // those are copied in one piece. If 3 pixels of 3 bytes are stored with a pitch of 12, only 9
    // bytes per row are copied.
    const size_t rowSize = data.GetPixelFormat().GetPitch(data.GetWidth(), 0);
    if (!rowSize) pixels.assign(data.GetData(), data.GetData() + data.GetSize());
    for (size_t y = 0; rowSize && y < data.GetHeight(); ++y)
        std::copy_n(data.GetData() + y * data.GetPitch(), rowSize, std::back_inserter(pixels));
    return texture;
}

std::shared_ptr<hal::Texture2D> RecordingHal::createTexture(int width, int height, hal::TextureFormat format, bool) {
    using enum hal::TextureFormat;
    // If one of these two channel orders is unsupported, the other is used. The texture can thus
    // differ from the request, and a caller that fills it has to ask for its format.
    if ((format == A8R8G8B8 || format == A8B8G8R8) && !isPixelFormatSupported(image::PixelFormatFromId(int(format))))
        format = format == A8R8G8B8 ? A8B8G8R8 : A8R8G8B8;
    return createTextureWithPixelFormat(width, height, image::PixelFormatFromId(int(format)));
}

std::shared_ptr<hal::Texture2D> RecordingHal::createRenderTexture(int width, int height, hal::TextureFormat format,
                                                                  bool) {
    using enum hal::TextureFormat;
    auto texture = createTexture(width, height, format == A8R8G8B8 ? A8B8G8R8 : format, false);
    if (texture) static_cast<RecordingHalTexture &>(*texture).renderable = true;
    return texture;
}

std::shared_ptr<hal::VertexBuffer> RecordingHal::createVertexBuffer(const void *initialData, int size) {
    ++buffersCreated;
    return makeBuffer<RecordingHalVertexBuffer>(initialData, size);
}

std::shared_ptr<hal::IndexBuffer> RecordingHal::createIndexBuffer(const void *initialData, int size) {
    ++buffersCreated;
    return makeBuffer<RecordingHalIndexBuffer>(initialData, size);
}

std::shared_ptr<hal::BufferSlots> RecordingHal::createBufferSlots(hal::VertexLayout layout) {
    return std::make_shared<Slots>(layout);
}

std::shared_ptr<hal::Shader> RecordingHal::createShader(hal::ShaderStage stage) {
    return std::make_shared<RecordingHalShader>(stage);
}

bool RecordingHal::queryShaderConstantInfo(const std::shared_ptr<hal::Shader> &vertexShader,
                                           const std::shared_ptr<hal::Shader> &pixelShader,
                                           std::vector<hal::Uniform> *out) {
    // The line break keeps the last word of one shader from merging with the first word of the
    // other.
    const std::string text = own(vertexShader).text + "\n" + own(pixelShader).text;
    if (text.find("#error") != std::string::npos) return false;
    // A separate list keeps entries already in `out` from affecting the numbering and the check
    // for duplicates.
    std::vector<hal::Uniform> uniforms;
    listUniforms(text, uniforms);
    out->insert(out->end(), uniforms.begin(), uniforms.end());
    return true;
}

void RecordingHal::setShaderConstant(const std::shared_ptr<hal::Shader> &vertexShader,
                                     const std::shared_ptr<hal::Shader> &pixelShader, const hal::Uniform *info,
                                     const void *data, size_t size) {
    if (!info || !info->location || !data) return;
    // Setting a constant also makes both shaders current, even when nothing is recorded.
    vertexShader->use();
    pixelShader->use();
    if (!recording) return;
    std::vector<float> &values = own(vertexShader).constants[info->name];
    const size_t count = size / sizeof(float);
    // Integers are converted by value, so 3 is stored as 3.0f; reading their bytes as floats would
    // give other numbers. The size is in bytes: 16 bytes make 4 values.
    if (info->type == hal::ConstantType::INT)
        values.assign(static_cast<const int32_t *>(data), static_cast<const int32_t *>(data) + count);
    else
        values.assign(static_cast<const float *>(data), static_cast<const float *>(data) + count);
}

std::shared_ptr<hal::OffscreenRenderTarget> RecordingHal::createOffscreenRenderTarget() {
    return std::make_shared<RecordingHalTarget>();
}

void RecordingHal::setOffscreenRenderTarget(const std::shared_ptr<hal::OffscreenRenderTarget> &target) {
    // Must come before getTargetSize, which reads it. A new target resets viewport and scissor to
    // its full area, and this reset appears in `calls` only as the "target" entry.
    state.target = std::static_pointer_cast<RecordingHalTarget>(target);
    hal::PixelRect whole;
    getTargetSize(&whole.width, &whole.height);
    state.viewport = state.scissor = whole;
    target ? record("target %dx%d", whole.width, whole.height) : record("target frame");
}

void RecordingHal::getTargetSize(int *width, int *height) {
    if (state.target && state.target->texture) return state.target->texture->getSize(width, height);
    *width = frameWidth;
    *height = frameHeight;
}

std::vector<cocos2d::Color4B> RecordingHal::readPixels(const std::shared_ptr<hal::OffscreenRenderTarget> &target) {
    const RecordingHalTexture *texture = target ? static_cast<RecordingHalTarget &>(*target).texture.get() : nullptr;
    if (!texture) return {};
    std::vector<cocos2d::Color4B> pixels(size_t(texture->width * texture->height));
    // Bytes are copied without reordering channels, 4 per pixel. If the texture holds fewer, for
    // example because it was never written, the remaining colours keep their default.
    std::copy_n(texture->pixels.begin(), std::min(texture->pixels.size(), 4 * pixels.size()),
                reinterpret_cast<uint8_t *>(pixels.data()));
    return pixels;
}

void RecordingHal::drawPrimitives(hal::PrimitiveType type, const std::shared_ptr<hal::BufferSlots> &slots,
                                  int startVertex, int primitiveCount) {
    recordDraw(type, *slots, nullptr, startVertex, primitiveCount);
}

void RecordingHal::drawIndexedPrimitives(hal::PrimitiveType type, const std::shared_ptr<hal::BufferSlots> &slots,
                                         const std::shared_ptr<hal::IndexBuffer> &indices, int startIndex,
                                         int primitiveCount) {
    recordDraw(type, *slots, static_cast<const RecordingHalIndexBuffer *>(indices.get()), startIndex, primitiveCount);
}

void RecordingHal::recordDraw(hal::PrimitiveType type, hal::BufferSlots &slots, const RecordingHalIndexBuffer *indices,
                              int first, int primitiveCount) {
    ++drawCount;
    if (!recording) return;
    record("draw %d", primitiveCount);
    Draw &draw = draws.emplace_back(Draw{state, type, primitiveCount});
    // Copied, because the shader's map changes with the next setShaderConstant. Textures in the
    // state are only shared, so later uploads are visible through earlier draws too.
    if (state.vertexShader) draw.constants = state.vertexShader->constants;
    const auto &source = static_cast<const Slots &>(slots);
    for (size_t i = size_t(first), end = i + size_t(countVertices(type, primitiveCount)); i < end; ++i) {
        // Indices are 16 bits wide with the low byte first: the bytes 0x2C, 0x01 give 44 + 256 =
        // 300.
        const size_t vertex = indices ? size_t(indices->bytes.at(2 * i) | indices->bytes.at(2 * i + 1) << 8) : i;
        // Checking the last byte of the vertex covers all of it. With a stride of 24, vertex 2
        // ends at byte 71, and bytes 48 to 71 are copied.
        const uint8_t *last = &source.vertices->bytes.at((vertex + 1) * source.stride - 1);
        draw.vertexBytes.insert(draw.vertexBytes.end(), last + 1 - source.stride, last + 1);
    }
}

void RecordingHal::setViewport(int x, int y, int width, int height) {
    state.viewport = {x, y, width, height};
    record("viewport %d,%d %dx%d", x, y, width, height);
}

void RecordingHal::setScissor(int x, int y, int width, int height) {
    // Stored even when recording is off, because getScissor answers from it.
    state.scissor = {x, y, width, height};
    record("scissor %d,%d %dx%d", x, y, width, height);
}

} // namespace kivo::tests
