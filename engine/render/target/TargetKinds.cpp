#include "engine/render/target/TargetKinds.h"

#include "engine/device/KivoDevice.h"
#include "engine/kvimage/FormatTables.h"
#include "engine/rm/ResourceManager.h"
#include "engine/utils/xml/XmlDoc.h"

namespace kivo::render {

using device::KivoDevice;

RenderTargetBackBuffer::RenderTargetBackBuffer(std::string_view name, TargetId id) : RenderTarget(name, id, {}) {
    SetAutoClear(id == kBackBuffer);
}

bool RenderTargetBackBuffer::CreateDeviceObjects() {
    const device::ISwapChain *window = KivoDevice::Current()->GetCurrentSwapChain().get();
    if (window) SetDepth(nullptr, image::PixelFormatFromId(int(window->GetDepthFormat()->id)), false);
    return window != nullptr;
}

RenderTargetTexture::RenderTargetTexture(std::string_view name, TargetId id, ITexture *destination, ITexture *texture,
                                         image::PixelFormat depthFormat, uint32_t face)
    : RenderTarget(name, id, depthFormat), texture_(Hold(texture)), destination_(Hold(destination)),
      face_(texture->GetType() == TextureKind::Cube ? face : 0) {}

bool RenderTargetTexture::CreateColorSurfaces() {
    constexpr uint32_t kFaces = 6;
    return face_ < kFaces && AddColorSurface(MakeSurface(*texture_, face_));
}

void RenderTargetTexture::WriteReport(const utils::XmlDoc &entry) const {
    RenderTarget::WriteReport(entry);
    entry->SetAttributeString("", "rt_tex", texture_->GetName());
    entry->SetAttributeString("", "dest_tex", destination_->GetName());
}

RenderTargetSurface::RenderTargetSurface(std::string_view name, TargetId id, const SurfaceTargetDesc &desc)
    : RenderTarget(name, id, desc.depthFormat), resolveTexture_(Hold(desc.resolveTexture)), desc_(desc) {}

bool RenderTargetSurface::CreateColorSurfaces() {
    if (!desc_.width || !desc_.height) return false;
    const image::PixelFormat format =
        desc_.colorFormat ? desc_.colorFormat : KivoDevice::Current()->GetColorFormat(true);
    return AddColorSurface(rm::ResourceManager::Instance().CreateResource(
        rm::RenderSurfaceDesc{desc_.width, desc_.height, format, desc_.samples}));
}

bool MultipleRenderTarget::CreateColorSurfaces() {
    const TextureSize size = size_.width ? size_ : GetWindowSize();
    for (TexturePtr &texture : textures_) {
        texture = MakeTexture("mrt", size, format_);
        if (!texture || !AddColorSurface(MakeSurface(*texture))) return false;
    }
    return true;
}

void MultipleRenderTarget::ReleaseDeviceObjects() {
    RenderTarget::ReleaseDeviceObjects();
    textures_ = {};
}

void ShadowMapRenderTarget::ReleaseDeviceObjects() {
    SetDepth(nullptr, GetDepthFormat(), false);
    RenderTarget::ReleaseDeviceObjects();
}

} // namespace kivo::render
