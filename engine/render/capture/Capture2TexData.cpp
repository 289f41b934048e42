#include "engine/render/capture/Capture2TexData.h"

#include "engine/common/log/LogPrint.h"
#include "engine/device/KivoDevice.h"
#include "engine/kvimage/Surface.h"
#include "engine/loading/AsyncData.h"
#include "engine/render/resource/PixelRows.h"
#include "engine/render/resource/TextureBase.h"

#include <deque>

namespace kivo::render {
namespace {

// Shared by the caller's task and the code that serves it.
struct Request final : device::ICaptureCallback {
    explicit Request(ITexture &destination) : texture(Hold(&destination)) {}

    void OnCaptured(std::shared_ptr<image::Surface> picture) override {
        const auto [width, height] = texture->GetSurfaceSize();
        std::shared_ptr<image::SurfaceData> pixels = picture ? picture->GetData() : nullptr;
        if (pixels && (int32_t(pixels->GetWidth()) != width || int32_t(pixels->GetHeight()) != height))
            pixels = pixels->Resize(uint32_t(width), uint32_t(height));
        End(pixels && WritePixels(*texture, pixels));
    }
    void End(bool isCopied) {
        if (!isCopied) common::LogError("Failed to capture the screen to texture %s!", texture->GetName());
        stage = isCopied ? 0 : -1;
        texture.reset();
    }

    TexturePtr texture;
    int32_t stage = 2; // see AsyncData::GetProgress
};

auto &g_queue = *new std::deque<std::shared_ptr<Request>>;

class Capture2TexData final : public common::AsyncData {
public:
    explicit Capture2TexData(ITexture &texture) : request_(std::make_shared<Request>(texture)) {}

    int32_t GetProgress() override { return request_->stage; }
    void StartLoad() override {
        if (!std::exchange(isStarted_, true)) g_queue.push_back(request_);
    }
    void Execute() override {} // the main thread does the work
    bool IsFor(const void *) const override { return false; }
    common::SharedString GetName() const override { return {}; }

private:
    const std::shared_ptr<Request> request_;
    bool isStarted_ = false;
};

} // namespace

common::AsyncData *CreateCapture2TexData(ITexture &texture) { return new Capture2TexData(texture); }

bool IsCaptureToTextureWaiting() { return !g_queue.empty(); }

void ServeCaptureToTexture(device::KivoDevice &device) {
    const std::shared_ptr<device::ISwapChain> &screen = device.GetCurrentSwapChain();
    if (g_queue.empty() || (screen && !screen->IsShown())) return;
    const std::shared_ptr<Request> request = std::move(g_queue.front());
    g_queue.pop_front();
    ITexture &texture = *request->texture;
    const bool isCompressed = texture.GetFormat().IsCompressed();
    if (texture.GetType() != TextureKind::Normal || !texture.HasDeviceTexture() || isCompressed)
        return request->End(false);
    // Textures other than render targets also have a copy of their pixels in main memory, which has to be updated as
    // well. But only the device can write pixels of 8 or 16 bits.
    if (texture.GetTextureBase()->GetRequest().usage != TextureUsage::RenderTarget && texture.GetBitsPerPixel() > 16) {
        request->stage = 1;
        return device.RequestCapture(request);
    }
    device.SetRenderTarget(nullptr);
    request->End(device.CopyTargetToTexture({.generateMipmaps = texture.GetSurfaceMipLevels() > 1, .topRowFirst = true},
                                            texture.GetDeviceTexture()));
}

void DropCapturesToTexture() {
    for (const auto &request : std::exchange(g_queue, {})) {
        request->stage = -1;
        request->texture.reset();
    }
}

} // namespace kivo::render
