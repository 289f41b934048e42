#include "engine/gles2device/GLES2SwapChain.h"

#include "engine/common/log/LibraryMessages.h"
#include "engine/device/KivoDevice.h"
#include "engine/gl/GLLog.h"
#include "engine/gl/MobileDevices.h"
#include "engine/gles2device/CommitDoneThread.h"
#include "engine/gles2device/GLThread.h"
#include "engine/gles2device/GPUFrames.h"
#include "engine/rm/ResourceManager.h"

namespace kivo::device {

using namespace gl;

namespace {

GLContextMgr &Contexts() { return GLContextMgr::Instance(); }

// Stores the image for the thread that requested it.
struct MyCapture final : ICapture {
    void OnCaptured(std::shared_ptr<image::Surface> captured) override { image = std::move(captured); }
    std::shared_ptr<image::Surface> image;
};

uint32_t CreateMainContext(const SwapChainParam &param) {
    const GLContextParams wanted{.type = GLInterface::GL,
                                 .window = param.window,
                                 .swapInterval = param.vsync,
                                 .depthBits = param.depthBits,
                                 .stencilBits = param.stencilBits,
                                 .samples = param.samples};
    const uint32_t context = Contexts().CreateMainContext(wanted);
    return context ? context : CreateFirstESContext(wanted);
}

// Null if there is no such format.
const PixelFormat *FindDepthFormat(uint8_t depthBits, uint8_t stencilBits) {
    switch (depthBits) {
    case 16:
        return PixelFormat::D16();
    case 24:
        return stencilBits == 8   ? PixelFormat::D24S8()
               : stencilBits == 4 ? PixelFormat::D24X4S4()
                                  : PixelFormat::D24X8();
    case 32:
        return PixelFormat::D32();
    default:
        return nullptr;
    }
}

} // namespace

GLES2SwapChain::GLES2SwapChain(bool primary) : Implements(primary) {}

GLES2SwapChain::~GLES2SwapChain() {
    commitDone_.reset();
    if (!mainContext_) return;
    // Delete the objects that other threads have queued for this one. The next context could not use them.
    DeletePendingGLObjects();
    ResetGPUFrames();
    Contexts().DestroyAllContexts();
}

bool GLES2SwapChain::Initialize(SwapChainParam &param) {
    if (initialized_ || !primary_ || !param.window) return false;
    SetGLLog(std::make_shared<common::LibraryMessages<>>());
    mainContext_ = CreateMainContext(param);
    if (!mainContext_) return false;
    int width = 0, height = 0;
    Contexts().GetWindowSize(width, height);
    param.width = uint32_t(width);
    param.height = uint32_t(height);
    param.samples = Contexts().GetContextInfo(mainContext_)->params.samples;
    if (const PixelFormat *format = FindDepthFormat(param.depthBits, param.stencilBits)) depthFormat_ = format;
    samples_ = param.samples;
    param_ = param;
    Resize(param.width, param.height);
    framebufferValid_ = true;
    return initialized_ = true;
}

bool GLES2SwapChain::Resize(uint32_t width, uint32_t height) {
    width_ = param_.width = width;
    height_ = param_.height = height;
    return true;
}

bool GLES2SwapChain::Reset(const SwapChainParam &param) {
    EnqueueRenderCommand("Reset", [this, &param] {
        if (!OnGLThread()) return;
        Contexts().SetSwapInterval(param.vsync);
        samples_ = Contexts().SetSamples(param.samples);
    });
    FlushRenderCommands();
    param_.vsync = param.vsync;
    param_.samples = samples_;
    return Resize(param.width, param.height);
}

// --- Frames

void GLES2SwapChain::Present() {
    const CaptureRequests requests = TakeCaptureRequests();
    const auto capture = requests.empty() ? nullptr : std::make_shared<MyCapture>();
    const KivoDevice *device = KivoDevice::Current();
    const bool hasShadows = device && device->GetShadowCount() > 1;

    EnqueueRenderCommand("Present", [this, capture, frame = commitFrame_, hasShadows] {
        if (capture) Contexts().SetCapture(capture);
        Contexts().PresentMain();
        DeletePendingGLObjects();
        ReportFrame(frame, hasShadows);
    });
    // One frame is drawn while the next is recorded. More frames in between would only add input lag.
    presented_.BeginFence();
    presented_.Wait(requests.empty() ? 1 : 0);
    for (const auto &request : requests) request->OnCaptured(capture->image);
}

void GLES2SwapChain::ReportFrame(uint32_t frame, bool hasShadows) {
    if (commitDone_) return commitDone_->AddFrame(frame);
    rm::ResourceManager::Instance().ProcessCommits(frame);
    // With several copies of each resource, the next copy to be written is one that the GPU finished long ago.
    if (hasShadows) EndGPUFrame(frame);
}

void GLES2SwapChain::CreateCommitDoneContext() {
    if (!glFenceSync || commitDone_) return;
    const uint32_t context = CloneMainContext();
    auto thread = std::make_unique<CommitDoneThread>();
    if (!context || !thread->Start(context)) {
        common::LogError("Failed to create CommitDoneContext");
        return;
    }
    commitDone_ = std::move(thread);
}

void GLES2SwapChain::DestroyCommitDoneContext() { commitDone_.reset(); }

bool GLES2SwapChain::CreateFramebuffer() {
    framebufferValid_ = true; // also if attaching fails, because trying again in the next frame would fail, too
    auto attach = [window = param_.window] {
        return Contexts().GetMainWindow() == window || Contexts().SetWindow(window);
    };
    if (!IsRecordingCommands()) return attach();
    EnqueueRenderCommand("CreateFramebuffer", attach);
    return true;
}

uint32_t GLES2SwapChain::GetDefaultFramebuffer() const {
    const GLStateCache *cache = Contexts().GetStateCache(mainContext_);
    return cache ? cache->defaultFramebuffer : 0;
}

// --- Contexts

uint32_t GLES2SwapChain::CloneMainContext() { return Contexts().CloneContext(mainContext_); }

bool GLES2SwapChain::BindContext(uint32_t context) {
    if (Contexts().GetContextInfo(GLContextMgr::GetCurrentContextId())) return true;
    if (!context) context = CloneMainContext();
    if (!context) {
        common::LogError("Failed to Clone Context");
        return false;
    }
    return Contexts().MakeCurrent(context);
}

bool GLES2SwapChain::BindMainContext() { return mainContext_ && Contexts().MakeCurrent(mainContext_); }
void GLES2SwapChain::ReleaseContext() { Contexts().MakeCurrent(0); }

} // namespace kivo::device
