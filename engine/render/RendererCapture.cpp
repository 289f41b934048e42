// The renderer's screenshots and copies of the screen.
#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"
#include "engine/render/D3DDevice.h"
#include "engine/render/Renderer.h"
#include "engine/render/capture/Capture2TexData.h"
#include "engine/render/capture/SaveData.h"

namespace kivo::render {

// A save call wraps its arguments in a capture object and hands it to the device, so true means
// that the request was made, not that the picture is ready. This short form passes an empty region
// to SaveScreenToFileEx. Copies into a texture go through the device directly and return its
// result.
bool Renderer::SaveScreenToFile(const char *path, image::ImageFileType format, common::AsyncPriority priority,
                                common::AsyncData **task) {
    return SaveScreenToFileEx(path, {}, format, priority, task);
}

bool Renderer::SaveScreenToFileEx(const char *path, const ScreenRegion &region, image::ImageFileType format,
                                  common::AsyncPriority priority, common::AsyncData **task) {
    if (initialized_)
        D3DDevice::Instance().GetDevice()->RequestCapture(CreateSaveCapture(path, region, format, priority, task));
    // On false no capture object was created, so task is left untouched.
    return initialized_;
}

bool Renderer::SaveScreenToArray(std::shared_ptr<ScreenPixels> pixels, common::AsyncPriority priority,
                                 common::AsyncData **task) {
    if (initialized_)
        D3DDevice::Instance().GetDevice()->RequestCapture(CreateSaveCapture(std::move(pixels), priority, task));
    return initialized_;
}

common::AsyncData *Renderer::CreateCaptureToTexture(ITexture &texture) { return CreateCapture2TexData(texture); }

bool Renderer::GetBackBuffer() {
    common::LogError("Not support GetBackBuffer synchronized!");
    return false;
}

bool Renderer::CopyBackBufferToTexture(ITexture &texture) {
    // The tests run from left to right, so the device is not reached before initialization or for
    // a texture of another kind.
    return initialized_ && texture.GetType() == TextureKind::Normal &&
           D3DDevice::Instance().GetDevice()->CopyTargetToTexture({}, texture.GetDeviceTexture());
}

bool Renderer::CopyBackBuffer() {
    const DeviceMode &mode = D3DDevice::Instance().GetMode();
    // The copy is created on first use with the render size of that moment. If creation fails, the
    // pointer stays null and the next call tries again.
    if (!backBufferCopy_)
        backBufferCopy_ = CreateTextureByFormat(mode.renderWidth, mode.renderHeight, {}, TextureUsage::RenderTarget);
    return backBufferCopy_ && CopyBackBufferToTexture(*backBufferCopy_);
}

} // namespace kivo::render
