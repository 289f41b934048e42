#include "engine/zidaruz/hal/KivoCocosRenderer.h"

#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"
#include "engine/fx/Effect.h"
#include "engine/kvimage/FormatTables.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Surface.h"
#include "engine/zidaruz/hal/KivoCocosBuffers.h"
#include "engine/zidaruz/hal/KivoCocosOffscreenRenderTarget.h"
#include "engine/zidaruz/hal/KivoCocosRenderStates.h"
#include "engine/zidaruz/hal/KivoCocosShader.h"
#include "engine/zidaruz/hal/KivoCocosTexture2D.h"

#include <cstring>

namespace kivo::zidaruz {

namespace {

device::KivoDevice &Device() { return *device::KivoDevice::Current(); }

image::PixelFormat ToPixelFormat(hal::TextureFormat format) { return image::PixelFormatFromId(int(format)); }

// The casts are safe, because only this renderer creates the kit's objects.
KivoCocosShader &Own(hal::Shader &shader) { return static_cast<KivoCocosShader &>(shader); }
KivoCocosBufferSlots &Own(hal::BufferSlots &slots) { return static_cast<KivoCocosBufferSlots &>(slots); }
KivoCocosIndexBuffer &Own(hal::IndexBuffer &indices) { return static_cast<KivoCocosIndexBuffer &>(indices); }

hal::ConstantType GetConstantType(const fx::ParamDesc &desc) {
    using enum hal::ConstantType;
    const uint32_t rows = desc.dimension1, columns = desc.dimension2;
    if (desc.type == fx::ParamType::Int) return rows == 1 && columns == 1 ? INT : OTHER;
    if (desc.type != fx::ParamType::Float) return OTHER;
    if (columns == 1) return hal::ConstantType(rows - 1);
    if (rows != columns) return OTHER;
    return rows == 2 ? FLOAT2X2 : rows == 3 ? FLOAT3X3 : rows == 4 ? FLOAT4X4 : OTHER;
}

// Without a compiled pair, draws with the shaders that the device has at the time.
void Draw(const std::shared_ptr<device::DrawParam> &param, hal::PrimitiveType type, int primitiveCount) {
    device::KivoDevice &device = Device();
    if (fx::Effect *effect = KivoCocosShader::getCurrentEffect(); effect && !effect->ApplyPass(1, 1, &device)) return;
    param->primitiveType = device::PrimitiveType(type);
    param->primitiveCount = uint32_t(primitiveCount);
    device.Draw(param);
}

} // namespace

void KivoCocosRenderer::install() {
    static KivoCocosRenderer renderer;
    hal::setCurrentRenderer(&renderer);
}

void KivoCocosRenderer::releaseAll() { KivoCocosShader::dropAllPairs(); }

KivoCocosRenderer::KivoCocosRenderer() : renderStates_(std::make_shared<KivoCocosRenderStates>()) {}

// --- Capabilities

void KivoCocosRenderer::getDeviceLimits(int *maxTextureSize, int *maxSamples) {
    *maxTextureSize = int(Device().GetCaps().maxTextureSize);
    *maxSamples = int(Device().GetCaps().maxSamples);
}

bool KivoCocosRenderer::isPixelFormatSupported(image::PixelFormat format) {
    return Device().IsTextureFormatSupported(format);
}

bool KivoCocosRenderer::isTextureFormatSupported(hal::TextureFormat format) {
    return isPixelFormatSupported(ToPixelFormat(format));
}

bool KivoCocosRenderer::isBorderAddressSupported() { return Device().GetCaps().borderAddressing; }
bool KivoCocosRenderer::isSeparateAlphaBlendSupported() { return Device().GetCaps().separateAlphaBlend; }
bool KivoCocosRenderer::areRenderTexturesBottomUp() { return Device().GetCaps().bottomLeftTargets; }

std::pair<float, float> KivoCocosRenderer::getPixelShift() {
    if (!Device().GetCaps().halfPixelOffset) return {0, 0};
    const device::Viewport area = Device().GetViewport();
    if (area.right <= area.left || area.bottom <= area.top) return {0, 0};
    return {-1 / (float(area.right) - float(area.left)), 1 / (float(area.bottom) - float(area.top))};
}

hal::HighLevelLanguage KivoCocosRenderer::getShaderLanguage() {
    return hal::HighLevelLanguage(Device().GetDeviceKind());
}

// --- Textures and buffers

std::shared_ptr<hal::Texture2D> KivoCocosRenderer::createTextureWithPixelFormat(int width, int height,
                                                                                image::PixelFormat format) {
    return KivoCocosTexture2D::create(width, height, format, {.usage = rm::ResourceUsage::Static});
}

std::shared_ptr<hal::Texture2D>
KivoCocosRenderer::createTextureWithPyramid(const std::shared_ptr<image::Pyramid> &pyramid) {
    return KivoCocosTexture2D::create(pyramid);
}

std::shared_ptr<hal::Texture2D> KivoCocosRenderer::createTexture(int width, int height, hal::TextureFormat format,
                                                                 bool mipmaps) {
    image::PixelFormat chosen = ToPixelFormat(format);
    if ((chosen == image::PF_A8R8G8B8 || chosen == image::PF_A8B8G8R8) && !isPixelFormatSupported(chosen))
        chosen = chosen == image::PF_A8R8G8B8 ? image::PF_A8B8G8R8 : image::PF_A8R8G8B8;
    return KivoCocosTexture2D::create(width, height, chosen, {.mipmaps = mipmaps});
}

std::shared_ptr<hal::Texture2D> KivoCocosRenderer::createRenderTexture(int width, int height, hal::TextureFormat format,
                                                                       bool mipmaps) {
    const image::PixelFormat chosen =
        format == hal::TextureFormat::A8R8G8B8 ? Device().GetColorFormat(true) : ToPixelFormat(format);
    return KivoCocosTexture2D::create(width, height, chosen, {.mipmaps = mipmaps, .renderable = true});
}

std::shared_ptr<hal::VertexBuffer> KivoCocosRenderer::createVertexBuffer(const void *initialData, int size) {
    return std::make_shared<KivoCocosVertexBuffer>(initialData, size);
}

std::shared_ptr<hal::IndexBuffer> KivoCocosRenderer::createIndexBuffer(const void *initialData, int size) {
    return std::make_shared<KivoCocosIndexBuffer>(initialData, size);
}

std::shared_ptr<hal::BufferSlots> KivoCocosRenderer::createBufferSlots(hal::VertexLayout layout) {
    return std::make_shared<KivoCocosBufferSlots>(layout);
}

// --- Shaders

std::shared_ptr<hal::Shader> KivoCocosRenderer::createShader(hal::ShaderStage stage) {
    return std::make_shared<KivoCocosShader>(stage);
}

bool KivoCocosRenderer::queryShaderConstantInfo(const std::shared_ptr<hal::Shader> &vertexShader,
                                                const std::shared_ptr<hal::Shader> &pixelShader,
                                                std::vector<hal::Uniform> *out) {
    const fx::Effect *effect = vertexShader && pixelShader ? Own(*vertexShader).compile(Own(*pixelShader)) : nullptr;
    if (!effect) {
        common::LogError("KivoCocosRenderer::queryShaderConstantInfo: Failed to compile shader!");
        return false;
    }
    for (uint32_t number = 1; number <= effect->GetParamCount(); ++number) {
        fx::ParamDesc desc;
        effect->GetParamDesc(number, &desc);
        out->push_back({desc.name, 1, GetConstantType(desc), int32_t(number)});
    }
    return true;
}

void KivoCocosRenderer::setShaderConstant(const std::shared_ptr<hal::Shader> &vertexShader,
                                          const std::shared_ptr<hal::Shader> &pixelShader, const hal::Uniform *info,
                                          const void *data, size_t size) {
    if (!info || !info->location || !data) return;
    Own(*vertexShader).use();
    Own(*pixelShader).use();
    const fx::Effect *effect = KivoCocosShader::getCurrentEffect();
    // `info` may come from an earlier compilation of this pair, so check all of it.
    const uint32_t index = uint32_t(info->location) - 1;
    if (!effect || index >= effect->GetParamCount()) return;
    const fx::Param &param = *effect->GetParams()[index];
    if (param.GetType() == fx::ParamType::Texture || param.GetType() == fx::ParamType::String) return;
    std::memcpy(param.GetData().get(), data, std::min<size_t>(size, param.GetSize()));
}

// --- Targets

std::shared_ptr<hal::OffscreenRenderTarget> KivoCocosRenderer::createOffscreenRenderTarget() {
    return std::make_shared<KivoCocosOffscreenRenderTarget>();
}

void KivoCocosRenderer::setOffscreenRenderTarget(const std::shared_ptr<hal::OffscreenRenderTarget> &target) {
    const auto own = std::static_pointer_cast<KivoCocosOffscreenRenderTarget>(target);
    // Remember the frame's target: below a filter it is a target of the engine, and not the window.
    if (!getOffscreenRenderTarget()) frameTarget_ = own ? Device().GetRenderTarget() : nullptr;
    offscreenTarget_ = own;
    Device().SetRenderTarget(own ? own->getRenderTarget() : frameTarget_.lock());
    static_cast<KivoCocosRenderStates &>(*renderStates_).setDrawsToTexture(own != nullptr);
}

// The engine also binds targets, and ends every frame with the window. So check whether ours is still bound.
std::shared_ptr<hal::OffscreenRenderTarget> KivoCocosRenderer::getOffscreenRenderTarget() {
    const auto target = offscreenTarget_.lock();
    return target && target->isBuiltAs(Device().GetRenderTarget()) ? target : nullptr;
}

void KivoCocosRenderer::getTargetSize(int *width, int *height) {
    auto sizeOf = [](const auto &place) { return std::pair(int(place->GetWidth()), int(place->GetHeight())); };
    const device::KivoDevice &device = Device();
    std::tie(*width, *height) =
        device.GetRenderTarget() ? sizeOf(device.GetRenderTarget()) : sizeOf(device.GetCurrentSwapChain());
}

std::vector<cocos2d::Color4B> KivoCocosRenderer::readPixels(const std::shared_ptr<hal::OffscreenRenderTarget> &target) {
    const auto built = target ? static_cast<KivoCocosOffscreenRenderTarget &>(*target).getRenderTarget() : nullptr;
    const std::shared_ptr<image::Surface> picture = built ? Device().ReadRenderTarget(*built) : nullptr;
    if (!picture) return {};
    const image::SurfaceData &rows = *picture->GetData();
    const size_t width = rows.GetWidth();
    std::vector<cocos2d::Color4B> pixels(width * rows.GetHeight());
    for (size_t y = 0; y < rows.GetHeight(); ++y)
        std::memcpy(&pixels[y * width], rows.GetData() + y * rows.GetPitch(), width * sizeof pixels[0]);
    return pixels;
}

// --- Drawing

void KivoCocosRenderer::clear(uint32_t flags, const cocos2d::Color4F &color, float depth, int stencil) {
    Device().Clear(flags, math3d::Color{color.r, color.g, color.b, color.a}, depth, uint32_t(stencil));
}

void KivoCocosRenderer::drawPrimitives(hal::PrimitiveType type, const std::shared_ptr<hal::BufferSlots> &slots,
                                       int startVertex, int primitiveCount) {
    if (!slots || startVertex < 0 || primitiveCount <= 0) return;
    Draw(Own(*slots).describeDraw(startVertex), type, primitiveCount);
}

void KivoCocosRenderer::drawIndexedPrimitives(hal::PrimitiveType type, const std::shared_ptr<hal::BufferSlots> &slots,
                                              const std::shared_ptr<hal::IndexBuffer> &indices, int startIndex,
                                              int primitiveCount) {
    if (!slots || !indices || !Own(*indices).getResource() || startIndex < 0 || primitiveCount <= 0) return;
    Draw(Own(*slots).describeDraw(Own(*indices), startIndex), type, primitiveCount);
}

void KivoCocosRenderer::setViewport(int x, int y, int width, int height) {
    Device().SetViewport({x, y, x + width, y + height, 0, 1});
}

void KivoCocosRenderer::setScissor(int x, int y, int width, int height) {
    Device().SetScissor({x, y, x + width, y + height});
}

hal::PixelRect KivoCocosRenderer::getScissor() {
    const math3d::IntRect rect = Device().GetScissor();
    return {rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top};
}

} // namespace kivo::zidaruz
