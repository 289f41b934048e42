#include "GLWindow.h"

#include "engine/device/RenderThread.h"
#include "engine/gles2device/GLES2Buffers.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Surface.h"
#include "engine/rm/ResourceManager.h"
#include "platform/Thread.h"
#include "tests/support/Eventually.h"

// Replaces the driver's function, to record its calls.
static std::pair<uint32_t, int> g_swapInterval; // the thread and the refreshes of the last call
extern "C" __attribute__((visibility("default"))) unsigned eglSwapInterval(void *, int refreshes) {
    g_swapInterval = {platform::CurrentThreadId(), refreshes};
    return 1;
}

namespace kivo::device {
namespace {

using namespace gl;

struct Capture final : ICaptureCallback {
    void OnCaptured(std::shared_ptr<image::Surface> picture) override {
        ++calls;
        image = std::move(picture);
        thread = platform::CurrentThreadId();
    }
    uint32_t GetPixel(uint32_t x, uint32_t y) const {
        const image::SurfaceData &data = *image->GetData();
        return reinterpret_cast<const uint32_t *>(data.GetData() + y * data.GetPitch())[x];
    }
    int calls = 0;
    std::shared_ptr<image::Surface> image;
    uint32_t thread = 0;
};

class SwapChainTest : public GLWindow {
protected:
    void PresentFrame() {
        chain->SetCommitFrame(rm::ResourceManager::Instance().NextFrame());
        chain->Present();
    }
    static void DrawCorners() {
        glClearColor(0, 1, 0, 1);
        glClear(GL_COLOR_BUFFER_BIT);
        glEnable(GL_SCISSOR_TEST);
        glScissor(0, kHeight - 4, 8, 4); // the top left
        glClearColor(1, 0, 0, 1);
        glClear(GL_COLOR_BUFFER_BIT);
        glDisable(GL_SCISSOR_TEST);
    }
    static void ExpectCorners(const Capture &capture) {
        ASSERT_TRUE(capture.image);
        EXPECT_EQ(capture.image->GetWidth(), kWidth);
        EXPECT_EQ(capture.image->GetHeight(), kHeight);
        EXPECT_EQ(capture.GetPixel(0, 0), 0xFFFF0000u);
        EXPECT_EQ(capture.GetPixel(7, 3), 0xFFFF0000u);
        EXPECT_EQ(capture.GetPixel(8, 3), 0xFF00FF00u);
        EXPECT_EQ(capture.GetPixel(7, 4), 0xFF00FF00u);
    }
};

TEST_F(SwapChainTest, ReportsSizeAndFormats) {
    EXPECT_EQ(chain->GetWidth(), kWidth);
    EXPECT_EQ(chain->GetHeight(), kHeight);
    EXPECT_EQ(chain->GetColorFormat(), PixelFormat::A8R8G8B8());
    EXPECT_EQ(chain->GetDefaultFramebuffer(), 0u);
    EXPECT_TRUE(chain->Resize(100, 50));
    EXPECT_EQ(chain->GetWidth(), 100u);
    EXPECT_EQ(chain->GetParam().height, 50u);
    EXPECT_FALSE(chain->EnableFullScreen(false));
    EXPECT_TRUE(chain->EnableFullScreen(true));

    const struct {
        uint8_t depthBits, stencilBits;
        const PixelFormat *format;
    } cases[] = {{24, 8, PixelFormat::D24S8()},
                 {24, 4, PixelFormat::D24X4S4()},
                 {24, 0, PixelFormat::D24X8()},
                 {32, 0, PixelFormat::D32()},
                 {16, 0, PixelFormat::D16()}};
    EnableStateTracking(false);
    for (const auto &[depthBits, stencilBits, format] : cases) {
        chain = nullptr;
        chain = std::make_unique<GLES2SwapChain>(true);
        param.depthBits = depthBits;
        param.stencilBits = stencilBits;
        ASSERT_TRUE(chain->Initialize(param));
        EXPECT_EQ(chain->GetDepthFormat(), format) << format->name;
    }
    chain = nullptr;
    chain = std::make_unique<GLES2SwapChain>(true);
    param.samples = 200;
    ASSERT_TRUE(chain->Initialize(param));
    EXPECT_LT(param.samples, 200) << "as many as there are";
    EXPECT_EQ(chain->GetSampleCount(), param.samples);
}

TEST_F(SwapChainTest, InitializesOnceForOneMainContext) {
    EXPECT_FALSE(chain->Initialize(param));
    SwapChainParam nowhere;
    EXPECT_FALSE(GLES2SwapChain(false).Initialize(param));
    EXPECT_FALSE(GLES2SwapChain(true).Initialize(nowhere));
    EXPECT_TRUE(log.Lines().empty());
    EXPECT_FALSE(GLES2SwapChain(true).Initialize(param)) << "there is a main context";
    EXPECT_TRUE(log.Has("Create GLES30 Device Failed! Try to Create GLES20"));
    EXPECT_TRUE(log.Has("Create GLES20 Device Failed! "));
    EXPECT_TRUE(OnGLThread()) << "and it stays";
}

TEST_F(SwapChainTest, GivesAllCaptureRequestsOneImage) {
    auto first = std::make_shared<Capture>(), second = std::make_shared<Capture>();
    chain->RequestCapture(first);
    chain->RequestCapture(second);
    DrawCorners();
    // The capture shows the window, even if another framebuffer is bound.
    GLuint other = 0;
    glGenFramebuffers(1, &other);
    glBindFramebuffer(GL_FRAMEBUFFER, other);
    chain->Present();
    chain->Present();
    glBindFramebuffer(GL_FRAMEBUFFER, 0);
    glDeleteFramebuffers(1, &other);
    EXPECT_EQ(first->calls, 1);
    EXPECT_EQ(second->calls, 1);
    ExpectCorners(*first);
    EXPECT_EQ(first->image, second->image) << "many may have waited for the window";

    platform::DestroyWindow(param.window);
    chain->RequestCapture(first);
    chain->Present();
    EXPECT_EQ(first->calls, 2);
    EXPECT_EQ(first->image, nullptr) << "there is no window to take a picture of";
}

TEST_F(SwapChainTest, ReportsFramesThatTheGPUHasFinished) {
    GLES2VertexBuffer buffer;
    ASSERT_TRUE(buffer.Initialize({}, rm::VertexBufferDesc{8}));
    buffer.Commit();
    PresentFrame();
    EXPECT_EQ(buffer.GetState(), rm::ResourceState::Ready);

    chain->CreateCommitDoneContext();
    chain->CreateCommitDoneContext(); // the second call does nothing
    for (int frame = 0; frame < 3; ++frame) {
        buffer.Commit();
        PresentFrame();
        EXPECT_TRUE(tests::Eventually([&] { return buffer.GetState() == rm::ResourceState::Ready; }));
    }
    EXPECT_TRUE(log.Lines().empty());
    for (int frame = 0; frame < 10; ++frame) PresentFrame(); // no resource waits for these frames
    buffer.Release();
}

TEST_F(SwapChainTest, PresentsOnTheRenderThread) {
    auto capture = std::make_shared<Capture>();
    chain->ReleaseContext();
    ASSERT_TRUE(SetRenderThreadEnabled(true));
    EnqueueRenderCommand("Test", [&] {
        EXPECT_TRUE(chain->BindMainContext());
        DrawCorners();
    });
    chain->RequestCapture(capture);
    chain->Present();
    chain->SetFramebufferValid(false);
    EXPECT_TRUE(chain->CreateFramebuffer());
    EnqueueRenderCommand("Test", [&] { chain->ReleaseContext(); });
    StopRenderThread();
    EXPECT_TRUE(chain->BindMainContext());
    ExpectCorners(*capture);
    EXPECT_EQ(capture->thread, platform::CurrentThreadId()) << "the picture comes to whoever has asked";
    EXPECT_TRUE(log.Lines().empty());
}

TEST_F(SwapChainTest, ChangesVSyncAndSamplesOfAnOpenWindow) {
    auto change = [&](bool vsync, uint8_t samples) {
        param.vsync = vsync;
        param.samples = samples;
        EXPECT_TRUE(chain->Reset(param));
        EXPECT_EQ(g_swapInterval.second, vsync);
        EXPECT_EQ(chain->GetSampleCount(), samples);
        EXPECT_EQ(chain->GetDefaultFramebuffer() != 0, samples > 1);
    };
    change(true, 4);
    change(false, 0);
    auto capture = std::make_shared<Capture>();
    chain->ReleaseContext();
    ASSERT_TRUE(SetRenderThreadEnabled(true));
    uint32_t renderThread = 0;
    EnqueueRenderCommand("Test", [&] {
        renderThread = platform::CurrentThreadId();
        EXPECT_TRUE(chain->BindMainContext());
    });
    change(true, 4);
    EXPECT_EQ(g_swapInterval.first, renderThread);
    EnqueueRenderCommand("Test", DrawCorners);
    chain->RequestCapture(capture);
    chain->Present();
    change(false, 0);
    EnqueueRenderCommand("Test", [&] { chain->ReleaseContext(); });
    StopRenderThread();
    EXPECT_TRUE(chain->BindMainContext());
    ExpectCorners(*capture);
}

TEST_F(SwapChainTest, KeepsAnInvalidatedFramebuffer) {
    chain->SetFramebufferValid(false);
    EXPECT_TRUE(chain->CreateFramebuffer());
    EXPECT_TRUE(chain->IsFramebufferValid());
    EXPECT_TRUE(log.Lines().empty());
}

TEST_F(SwapChainTest, GivesContextsToOtherThreads) {
    std::thread([&] {
        EXPECT_TRUE(chain->BindContext(0));
        const uint32_t own = GLContextMgr::GetCurrentContextId();
        EXPECT_TRUE(chain->BindContext(0));
        EXPECT_EQ(GLContextMgr::GetCurrentContextId(), own);
        EXPECT_FALSE(OnGLThread());
        chain->ReleaseContext();
        EXPECT_EQ(GLContextMgr::GetCurrentContextId(), 0u);
    }).join();
}

} // namespace
} // namespace kivo::device
