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

// Settings for a window's surfaces. The back end replaces them with the actual values.
struct SwapChainParam {
    platform::WindowHandle window = 0;
    uint32_t adapter = 0; // if it does not exist, the first one is used
    uint32_t width = 0;   // in pixels, of the back buffer
    uint32_t height = 0;
    bool fullScreen = false;
    uint8_t depthBits = 0;
    uint8_t stencilBits = 0;
    bool vsync = false;
    uint8_t samples = 0; // for multisampling; 0: none
};

// Receives a screenshot.
class ICaptureCallback {
public:
    virtual ~ICaptureCallback() = default;
    // `image` is null if the capture failed. It is shared by all requests of a frame, so do not change it. Called
    // inside Present, which waits for the render thread if there is one.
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

// The surfaces of a window, and how they are presented.
class ISwapChain : public foundation::Implements<ISwapChain, IRenderTarget> {
public:
    static constexpr uint32_t kTypeId = 1039;
    static constexpr const char *kTypeName = "ISwapChain";

    explicit ISwapChain(bool primary) : primary_(primary) {}

    // Serves the capture requests and presents the back buffer. Later, when the GPU has finished the frame,
    // ResourceManager::ProcessCommits is called for it.
    virtual void Present() = 0;
    virtual bool Resize(uint32_t width, uint32_t height) = 0;
    virtual bool EnableFullScreen(bool on) = 0;
    // Creates the surfaces again.
    virtual bool Reset(const SwapChainParam &param) = 0;

    const SwapChainParam &GetParam() const { return param_; }
    // Returns whether the next frame will be visible. Returns false while the window is minimized.
    bool IsShown() const;

    // Each request is served once, with the next visible frame.
    void RequestCapture(std::shared_ptr<ICaptureCallback> callback) { captures_.push_back(std::move(callback)); }
    // Returns whether the next frame will serve capture requests.
    bool IsCaptureDue() const { return !captures_.empty() && IsShown(); }

    // Video recording is not supported on this platform. These functions log an error, and return false.
    bool IsRecordingVideo() const { return false; }
    bool StartRecordingVideo();
    bool StopRecordingVideo();
    void PauseRecordingVideo();
    void ResumeRecordingVideo();

protected:
    // Returns the requests that this Present has to serve.
    CaptureRequests TakeCaptureRequests();

    const bool primary_;
    SwapChainParam param_;

private:
    CaptureRequests captures_;
};

} // namespace kivo::device
