#pragma once

#include "engine/device/IVertexFormat.h"
#include "engine/device/PixelFormat.h"
#include "platform/Message.h"

#include <memory>
#include <utility>
#include <vector>

namespace kivo::image {
class Surface;
}

namespace kivo::device {

// What a window shall be drawn with. Back ends write back what they made of it.
struct SwapChainParam {
    platform::WindowHandle window = 0;
    uint32_t adapter = 0; // one that there is not means the first
    uint32_t width = 0;   // pixels of the back buffer
    uint32_t height = 0;
    bool fullScreen = false;
    uint8_t depthBits = 0;
    uint8_t stencilBits = 0;
    bool vsync = false;
    uint8_t samples = 0; // for multisampling; 0 none
};

// Receives a picture of the screen.
class ICaptureCallback {
public:
    virtual ~ICaptureCallback() = default;
    // Empty when the capture failed. All requests of a frame share the picture, and leave it as it is.
    // Runs inside Present, which waits for a render thread to get there.
    virtual void OnCaptured(std::shared_ptr<image::Surface> image) = 0;
};
using CaptureRequests = std::vector<std::shared_ptr<ICaptureCallback>>;

class IRenderTarget : public foundation::Implements<IRenderTarget, IResource> {
public:
    static constexpr uint32_t kTypeId = 1038;
    static constexpr const char *kTypeName = "IRenderTarget";

    const PixelFormat *GetColorFormat() const { return colorFormat_; }
    const PixelFormat *GetDepthFormat() const { return depthFormat_; }
    uint32_t GetWidth() const { return width_; }
    uint32_t GetHeight() const { return height_; }
    uint8_t GetSampleCount() const { return samples_; }

protected:
    const PixelFormat *colorFormat_ = PixelFormat::A8R8G8B8();
    const PixelFormat *depthFormat_ = PixelFormat::D24S8();
    uint32_t width_ = 0;
    uint32_t height_ = 0;
    uint8_t samples_ = 0;
};

// The surfaces of a window, and how they get on the screen.
class ISwapChain : public foundation::Implements<ISwapChain, IRenderTarget> {
public:
    static constexpr uint32_t kTypeId = 1039;
    static constexpr const char *kTypeName = "ISwapChain";

    explicit ISwapChain(bool primary) : primary_(primary) {}

    // Serves the capture requests from the back buffer, shows it, and sees to it that ResourceManager::ProcessCommits
    // hears of the frame once the GPU is through with it.
    virtual void Present() = 0;
    virtual bool Resize(uint32_t width, uint32_t height) = 0;
    virtual bool EnableFullScreen(bool on) = 0;
    // Makes the surfaces again.
    virtual bool Reset(const SwapChainParam &param) = 0;

    const SwapChainParam &GetParam() const { return param_; }
    // Whether the next frame will be seen: not while the window is minimised.
    bool IsShown() const;

    // Each request is served once, with the next frame that is shown.
    void RequestCapture(std::shared_ptr<ICaptureCallback> callback) { captures_.push_back(std::move(callback)); }
    // Whether the next frame will serve some.
    bool IsCaptureDue() const { return !captures_.empty() && IsShown(); }

    // There is no recorder on this platform: an error in the log, and false.
    bool IsRecordingVideo() const { return false; }
    bool StartRecordingVideo();
    bool StopRecordingVideo();
    void PauseRecordingVideo();
    void ResumeRecordingVideo();

protected:
    // The requests that this Present has to serve, with a picture or an empty pointer.
    CaptureRequests TakeCaptureRequests();

    const bool primary_;
    SwapChainParam param_;

private:
    CaptureRequests captures_;
};

} // namespace kivo::device
