#include "engine/gles2device/GLThread.h"
#include "engine/rm/ResourceMemory.h"
#include "platform/GLContext.h"
#include "tests/engine/gles2device/BlockedRenderThread.h"
#include "tests/engine/gles2device/DeviceFixture.h"
#include "tests/support/Eventually.h"

#include <pthread.h>
#include <ranges>
#include <thread>

namespace kivo::device {
namespace {

using namespace std::chrono_literals;

class DeviceWrapperTest : public DeviceFixture {
protected:
    DeviceWrapperTest() : DeviceFixture(Drawing::OnRenderThread) {}

    void EndFrame() {
        device.BeginRender();
        device.EndRender();
    }
    static std::thread::id GetDrawingThread() {
        std::thread::id id;
        EnqueueRenderCommand("Test", [&] { id = OnGLThread() ? std::this_thread::get_id() : id; });
        FlushRenderCommands();
        return id;
    }

    std::shared_ptr<fx::Effect> white = CompileFill("vec4(1)");
};

std::vector<std::thread::id> g_drawnBy;
void RecordDraw(gl::GLenum, gl::GLint, gl::GLsizei) { g_drawnBy.push_back(std::this_thread::get_id()); }

TEST_F(DeviceWrapperTest, DrawsOnItsOwnThreadAndFinishesBeforeItEnds) {
    const std::thread::id drawing = GetDrawingThread();
    EXPECT_NE(drawing, std::thread::id());
    EXPECT_NE(drawing, std::this_thread::get_id());
    const uint32_t memory = rm::GetTotalResourceMemory();
    g_drawnBy.clear();
    gl::glDrawArrays = RecordDraw; // until the context is destroyed

    device.BeginRender();
    EnqueueRenderCommand("Test", [] { std::this_thread::sleep_for(20ms); });
    for (int i = 0; i < 10; ++i) DrawQuad(*white);
    white.reset();
    device.Uninitialize();
    EXPECT_EQ(g_drawnBy, std::vector(10, drawing));
    EXPECT_FALSE(IsRecordingCommands());
    EXPECT_EQ(rm::GetTotalResourceMemory(), memory);
    Start();
}

TEST_F(DeviceWrapperTest, AtMostTwoFramesAreInFlight) {
    std::optional<BlockedRenderThread> held(std::in_place);
    EndFrame(); // does not wait
    std::atomic<bool> isReleased = false;
    const std::jthread release([&] {
        std::this_thread::sleep_for(30ms);
        isReleased = true;
        held.reset();
    });
    EndFrame();
    EXPECT_TRUE(isReleased) << "a third frame was about to begin";
}

// The UI queries the parameters of its shaders before it draws with them for the first time.
TEST_F(DeviceWrapperTest, BindingNewShadersDoesNotWait) {
    std::optional<BlockedRenderThread> held(std::in_place);
    std::promise<void> isBound;
    std::atomic<bool> hasWaited = false;
    const std::jthread release([&] {
        hasWaited = isBound.get_future().wait_for(1min) == std::future_status::timeout;
        held.reset();
    });
    const auto effect = fx::Effect::FromPipeline(white->GetPass(1, 1)->GetPipeline());
    EXPECT_TRUE(effect->ApplyPass(1, 1, &device));
    isBound.set_value();
    FlushRenderCommands();
    EXPECT_FALSE(hasWaited);
}

// A driver may execute the commands of a context later, on its own thread. Another context would then delete the
// shaders before they are linked.
TEST_F(DeviceWrapperTest, DeletesShadersInTheContextThatLinksThem) {
    const BlockedRenderThread held;
    CompileFill("vec4(1)");
    const auto isShader = reinterpret_cast<uint8_t (*)(unsigned)>(platform::GLContext::GetFunction("glIsShader"));
    EXPECT_EQ(std::ranges::count_if(std::views::iota(1u, 1000u), isShader), 0);
}

// The thread that handles finished frames must not wait for one buffer while it locks the list of all buffers.
TEST_F(DeviceWrapperTest, LockedBuffersDoNotBlockFrames) {
    auto draw = MakeDraw(kQuad);
    const std::shared_ptr<rm::KVResource> buffer = draw->slots->GetSlot(0).buffer;
    buffer->Lock({0, 4});
    buffer->Unlock();
    {
        const BlockedRenderThread held;
        Draw(*white, draw);
        EndFrame();
        ASSERT_TRUE(buffer->Lock({0, 4}));
    }
    for (int frame = 0; frame < 20; ++frame) EXPECT_EQ(Show([&] { DrawQuad(*white); }), "wwww wwww");
    buffer->Unlock();
    // On a busy machine, the thread that handles finished frames may not run for seconds, which is thousands of
    // frames here.
    EXPECT_TRUE(tests::Eventually([&] {
        EndFrame();
        return buffer->GetState() == rm::ResourceState::Ready;
    }));
}

// The sanitizers choose the stack sizes themselves.
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)
TEST_F(DeviceWrapperTest, DrawsWithoutARenderThread) {
    white.reset();
    device.Uninitialize();
    ASSERT_TRUE(device.Initialize(param));
    pthread_attr_t usual, huge;
    pthread_getattr_default_np(&usual);
    pthread_attr_init(&huge);
    pthread_attr_setstacksize(&huge, size_t(1) << 60);
    pthread_setattr_default_np(&huge);
    device.SetupThreads({});
    pthread_setattr_default_np(&usual);

    EXPECT_FALSE(log.Has("Starting render thread succ..."));
    EXPECT_TRUE(log.Has("Cannot start the render thread"));
    EXPECT_EQ(GetDrawingThread(), std::this_thread::get_id());
    auto effect = CompileFill("tint", "uniform vec4 tint;", "float4 tint = (0, 1, 0, 1);");
    EXPECT_EQ(Show([&] { DrawQuad(*effect); }), "gggg gggg");
}
#endif

} // namespace
} // namespace kivo::device
