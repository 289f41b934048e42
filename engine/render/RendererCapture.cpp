// The renderer's pictures of the screen.
#include "engine/device/KivoDevice.h"
#include "engine/render/D3DDevice.h"
#include "engine/render/Renderer.h"
#include "engine/render/SaveData.h"

namespace kivo::render {

bool Renderer::SaveScreenToFile(const char *path, image::ImageFileType format, common::AsyncPriority priority,
                                common::AsyncData **task) {
    if (initialized_)
        D3DDevice::Instance().GetDevice()->RequestCapture(CreateSaveCapture(path, format, priority, task));
    return initialized_;
}

bool Renderer::CopyBackBufferToTexture(ITexture &texture) {
    if (!initialized_ || texture.GetType() != TextureKind::Normal || !texture.HasDeviceTexture()) return false;
    D3DDevice::Instance().GetDevice()->CopyTargetToTexture({}, texture.GetDeviceTexture());
    return true;
}

bool Renderer::CopyBackBuffer() {
    const DeviceMode &mode = D3DDevice::Instance().GetMode();
    if (!backBufferCopy_)
        backBufferCopy_ = CreateTextureByFormat(mode.renderWidth, mode.renderHeight, {}, TextureUsage::RenderTarget);
    return backBufferCopy_ && CopyBackBufferToTexture(*backBufferCopy_);
}

} // namespace kivo::render
