#include "engine/zidaruz/hal/KivoCocosTexture2D.h"

#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"
#include "engine/fx/States.h"
#include "engine/kvimage/FormatTables.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/Surface.h"
#include "engine/kvimage/SurfaceDataSharedMemory.h"
#include "engine/rm/KVResource.h"
#include "engine/rm/ResourceManager.h"
#include "engine/rm/UpdateCommand.h"

#include <cstring>

namespace kivo::zidaruz {

namespace hal = cocos2d::hal;

namespace {

constexpr int kMaxLevels = 32;

std::shared_ptr<fx::States> MakeSamplerStates() {
    constexpr uint32_t ids[] = {fx::SS_AddressU, fx::SS_AddressV, fx::SS_MagFilter, fx::SS_MinFilter, fx::SS_MipFilter};
    return fx::MakeStates(ids, std::size(ids), fx::StateKind::Sampler);
}

// Converts the image if the device does not support its format. `tag` identifies the caller in the log.
std::shared_ptr<rm::KVResource> CreateFromPyramid(std::shared_ptr<image::Pyramid> pyramid, const char *tag) {
    const device::KivoDevice &device = *device::KivoDevice::Current();
    if (const image::PixelFormat format = pyramid->GetPixelFormat(); !device.IsTextureFormatSupported(format)) {
        const image::PixelFormat target = device.GetColorFormat(true);
        common::LogPrint(0, "%sDevice do not support texture format %s, try to convert it to %s", tag,
                         format.ToString().c_str(), target.ToString().c_str());
        pyramid = pyramid->CreateConverted(target);
        if (!pyramid) {
            common::LogWarning("Image cannot convert to %s", target.ToString().c_str());
            return nullptr;
        }
    }
    return rm::ResourceManager::Instance().CreateResource(rm::TextureDesc{.levels = std::move(pyramid)},
                                                          {.usage = rm::ResourceUsage::Static});
}

// Copies the pixels, because the device may read them long after the caller has freed the original. Null if the format
// has no size.
std::shared_ptr<image::SurfaceData> CopyPixels(const void *data, image::PixelFormat format, uint32_t width,
                                               uint32_t height) {
    const uint32_t size = format.GetDataSize(width, height, 0);
    if (!size) return nullptr;
    image::SharedBytes bytes(new uint8_t[size]);
    std::memcpy(bytes.get(), data, size);
    return image::SurfaceDataSharedMemory::Create(std::move(bytes), 0, format, width, height, 0);
}

std::shared_ptr<KivoCocosTexture2D> Wrap(std::shared_ptr<rm::KVResource> resource) {
    return resource ? std::make_shared<KivoCocosTexture2D>(std::move(resource)) : nullptr;
}

} // namespace

std::shared_ptr<KivoCocosTexture2D> KivoCocosTexture2D::create(int width, int height, image::PixelFormat format,
                                                               const Options &options) {
    const auto largest = int(device::KivoDevice::Current()->GetCaps().maxTextureSize);
    if (std::min(width, height) <= 0 || std::max(width, height) > largest) {
        common::LogError("Cannot create a UI texture of %d x %d pixels", width, height);
        return nullptr;
    }
    if (format.IsCompressed() && !options.renderable)
        return std::make_shared<KivoCocosTexture2D>(width, height, format);
    const rm::TextureDesc desc{.width = uint32_t(width),
                               .height = uint32_t(height),
                               .mipmaps = options.mipmaps,
                               .format = format,
                               .renderable = options.renderable};
    return Wrap(rm::ResourceManager::Instance().CreateResource(desc, {.usage = options.usage}));
}

std::shared_ptr<KivoCocosTexture2D> KivoCocosTexture2D::create(const std::shared_ptr<image::Pyramid> &pyramid) {
    return pyramid ? Wrap(CreateFromPyramid(pyramid, "[CocosHAL]")) : nullptr;
}

KivoCocosTexture2D::KivoCocosTexture2D(int width, int height, image::PixelFormat pixelFormat)
    : samplerStates_(MakeSamplerStates()), width_(width), height_(height), pixelFormat_(pixelFormat) {
    setSamplerParameters(hal::TextureFilter::TRILINEAR, hal::TextureWrap::CLAMP_TO_EDGE,
                         hal::TextureWrap::CLAMP_TO_EDGE);
}

KivoCocosTexture2D::KivoCocosTexture2D(std::shared_ptr<rm::KVResource> resource)
    : KivoCocosTexture2D(int(resource->GetTextureImpl()->GetWidth()), int(resource->GetTextureImpl()->GetHeight()),
                         resource->GetTextureImpl()->GetPixelFormat()) {
    resource_ = std::move(resource);
}

KivoCocosTexture2D::KivoCocosTexture2D(render::ITexture &texture)
    : KivoCocosTexture2D(texture.GetSize().width, texture.GetSize().height, texture.GetFormat()) {
    shown_ = render::Hold(&texture);
    resource_ = texture.GetDeviceTexture();
}

void KivoCocosTexture2D::getSize(int *width, int *height) const {
    *width = width_;
    *height = height_;
}

hal::TextureFormat KivoCocosTexture2D::getFormat() const {
    return hal::TextureFormat(image::PixelFormatToId(pixelFormat_));
}

void KivoCocosTexture2D::updateRegion(int level, int x, int y, int width, int height, const void *data) {
    // An update of a compressed texture replaces all of it, so with further levels only the smallest would be left.
    if (!data || (pixelFormat_.IsCompressed() && level != 0)) return;
    std::shared_ptr<image::SurfaceData> pixels;
    if (level >= 0 && level < kMaxLevels && x >= 0 && y >= 0) {
        if (!width) width = std::max(1, width_ >> level) - x;
        if (!height) height = std::max(1, height_ >> level) - y;
        if (width > 0 && height > 0) pixels = CopyPixels(data, pixelFormat_, uint32_t(width), uint32_t(height));
    }
    if (!pixels || shown_)
        return common::LogError("Cannot update %d x %d pixels at %d, %d of level %d of a UI texture", width, height, x,
                                y, level);

    if (pixelFormat_.IsCompressed()) {
        resource_ =
            CreateFromPyramid(image::Pyramid::Create(std::make_shared<image::Surface>(pixels), false), "[Cocos hal]");
    } else if (resource_) {
        const rm::TextureUpdate update{
            .level = uint32_t(level), .x = uint32_t(x), .y = uint32_t(y), .surface = pixels.get()};
        resource_->Update(rm::UpdateTextureCommand::Create(update, pixels));
    }
}

void KivoCocosTexture2D::setSamplerParameters(hal::TextureFilter filter, hal::TextureWrap wrapS,
                                              hal::TextureWrap wrapT) {
    fx::States *states = samplerStates_.get();
    if (filter >= hal::TextureFilter::NEAREST && filter <= hal::TextureFilter::ANISOTROPIC) {
        const auto withinLevel = filter >= hal::TextureFilter::BILINEAR ? fx::FilterLinear : fx::FilterNearest;
        const auto betweenLevels = filter >= hal::TextureFilter::TRILINEAR ? fx::FilterLinear : fx::FilterNearest;
        fx::SetState(states, fx::SS_MinFilter, withinLevel);
        fx::SetState(states, fx::SS_MagFilter, withinLevel);
        fx::SetState(states, fx::SS_MipFilter, betweenLevels);
    }
    constexpr fx::TextureAddress addresses[] = {fx::AddressWrap, fx::AddressMirror, fx::AddressClamp, fx::AddressClamp};
    for (auto [id, wrap] : {std::pair(fx::SS_AddressU, wrapS), std::pair(fx::SS_AddressV, wrapT)})
        if (const uint32_t index = uint32_t(wrap) - 1; index < std::size(addresses))
            fx::SetState(states, id, addresses[index]);
}

void KivoCocosTexture2D::bind(int stage) {
    if (shown_) resource_ = shown_->GetDeviceTexture();
    device::KivoDevice &device = *device::KivoDevice::Current();
    device.SetTexture(uint32_t(stage), resource_);
    device.SetSamplerStateBlock(uint32_t(stage), samplerStates_.get());
}

} // namespace kivo::zidaruz
