#include "MainContext.h"

#include "engine/gl/MultisampleBuffer.h"
#include "engine/gl/StateTracking.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Surface.h"

#include <gmock/gmock.h>

#include <thread>

namespace kivo::gl {
namespace {

using testing::ElementsAre;

class GLContextMgrTest : public MainContext {};

TEST_F(GLContextMgrTest, DescribesTheMainContext) {
    const GLContextInfo *info = manager_.GetContextInfo(main_);
    ASSERT_TRUE(info);
    EXPECT_EQ(info->params.colorBits, 24);
    EXPECT_GE(info->params.depthBits, 24);
    EXPECT_EQ(info->params.stencilBits, 8);
    EXPECT_EQ(info->params.samples, 1);
    EXPECT_EQ(info->boundThread, info->creatorThread);
    EXPECT_GE(info->stateCache->maxTextureUnits, 16);
    EXPECT_GE(info->stateCache->maxVertexAttribs, 16);
    EXPECT_EQ(GLContextMgr::GetCurrentContextId(), main_);
    EXPECT_EQ(manager_.GetMainWindow(), window_);
    EXPECT_EQ(manager_.CreateMainContext({.window = window_}), 0u);
    EXPECT_THAT(log_->text, testing::HasSubstr("error: Main GLContext has already been created.\n"));
}

TEST_F(GLContextMgrTest, CleansUpIfAContextCannotBeCreated) {
    manager_.DestroyContext(main_);
    EXPECT_EQ(GetGLInterface(), GLInterface::NONE);
    EXPECT_EQ(glBindTexture, nullptr);
    EXPECT_EQ(manager_.CreateMainContext({.type = GLInterface::GLES2, .window = window_}), 0u);
    EXPECT_EQ(manager_.CreateMainContext({.window = 0}), 0u);
    const uint32_t next = manager_.CreateMainContext({.window = window_, .samples = 4, .debug = true});
    EXPECT_GT(next, main_);
    EXPECT_TRUE(manager_.GetContextInfo(next)->params.debug);
    EXPECT_GE(manager_.GetContextInfo(next)->params.samples, 1);
}

TEST_F(GLContextMgrTest, WarnsIfTheDriverHasFewerDepthBits) {
    manager_.DestroyContext(main_);
    TakeLog();
    const uint32_t poor = manager_.CreateMainContext({.window = window_, .depthBits = 200});
    ASSERT_NE(poor, 0u);
    const std::string given = std::to_string(manager_.GetContextInfo(poor)->params.depthBits);
    EXPECT_THAT(log_->text,
                testing::HasSubstr("warning: Cannot create a GL device context with depth buffer bits 200.Will try " +
                                   given + " bit\n"));
    EXPECT_THAT(log_->text, testing::Not(testing::HasSubstr("stencil"))) << "there is a stencil buffer";
}

TEST_F(GLContextMgrTest, ClonesShareObjectsWithOtherThreads) {
    glBindBuffer(GL_ARRAY_BUFFER, 0);
    EnableStateTracking(true);
    GLuint buffer = 0;
    glGenBuffers(1, &buffer);
    glBindBuffer(GL_ARRAY_BUFFER, buffer);
    const uint32_t clone = manager_.CloneContext(main_);
    ASSERT_NE(clone, 0u);
    EXPECT_EQ(manager_.GetStateCache(clone)->arrayBuffer, 0u) << "the clone has not bound it";
    EXPECT_EQ(manager_.GetStateCache(clone)->texture2D.size(), manager_.GetStateCache(main_)->texture2D.size());

    std::thread([&] {
        EXPECT_EQ(GLContextMgr::GetCurrentContextId(), 0u);
        EXPECT_FALSE(manager_.MakeCurrent(main_)) << "this thread's creator has it";
        EXPECT_FALSE(manager_.MakeCurrent(0));
        ASSERT_TRUE(manager_.MakeCurrent(clone));
        EXPECT_FALSE(manager_.PresentMain());
        glBindBuffer(GL_ARRAY_BUFFER, buffer);
        glBufferData(GL_ARRAY_BUFFER, 12, nullptr, GL_STATIC_DRAW);
        glFinish();
        EXPECT_TRUE(manager_.MakeCurrent(0));
        EXPECT_EQ(GLContextMgr::GetCurrentStateCache(), nullptr);
    }).join();
    GLint size = 0;
    glGetBufferParameteriv(GL_ARRAY_BUFFER, GL_BUFFER_SIZE, &size);
    EXPECT_EQ(size, 12);

    std::thread([&] { EXPECT_TRUE(manager_.MakeCurrent(clone)); }).join();
    EXPECT_EQ(manager_.GetContextInfo(clone)->boundThread, 0u) << "an ended thread has no context";

    glDeleteBuffers(1, &buffer);
    EXPECT_EQ(manager_.GetStateCache(clone)->arrayBuffer, BoundName::kUnknown) << "it has the buffer still";
    EXPECT_EQ(manager_.GetStateCache(main_)->arrayBuffer, 0u);
    EnableStateTracking(false);

    EXPECT_FALSE(manager_.DestroyContext(main_)) << "it goes last";
    EXPECT_TRUE(manager_.DestroyContext(clone));
    EXPECT_FALSE(manager_.DestroyContext(clone));
    EXPECT_TRUE(manager_.DestroyContext(main_));
    std::vector<uint32_t> ids{99};
    manager_.ListContextIds(ids);
    EXPECT_THAT(ids, ElementsAre());
}

TEST_F(GLContextMgrTest, FillsAGrownWindowWithBlack) {
    glClearColor(1, 0, 0, 1);
    glClear(GL_COLOR_BUFFER_BIT); // a driver may leave old content there
    MultisampleBuffer smaller;
    smaller.SetSamples(4, {32, 32});
    glClear(GL_COLOR_BUFFER_BIT);
    smaller.Resolve();
    glBindFramebuffer(GL_FRAMEBUFFER, 0);
    std::array<uint8_t, 6> seen{};
    glReadPixels(31, 0, 2, 1, GL_RGB, GL_UNSIGNED_BYTE, seen.data());
    EXPECT_THAT(seen, ElementsAre(255, 0, 0, 0, 0, 0));
}

TEST_F(GLContextMgrTest, AnswersEveryCaptureRequest) {
    struct Capture : ICapture {
        void OnCaptured(std::shared_ptr<image::Surface> picture) override {
            ++calls;
            image = std::move(picture);
        }
        int calls = 0;
        std::shared_ptr<image::Surface> image;
    };
    auto first = std::make_shared<Capture>(), second = std::make_shared<Capture>();
    manager_.SetCapture(first);
    manager_.SetCapture(second);
    glClearColor(1, 0.5f, 0, 1);
    glClear(GL_COLOR_BUFFER_BIT);
    glEnable(GL_SCISSOR_TEST);
    glScissor(0, 0, 64, 1); // the lowest row
    glClearColor(0, 0, 1, 1);
    glClear(GL_COLOR_BUFFER_BIT);
    EXPECT_TRUE(manager_.PresentMain());
    EXPECT_TRUE(manager_.PresentMain());
    EXPECT_EQ(first->calls, 1);
    ASSERT_TRUE(second->image);
    EXPECT_EQ(second->image->GetPixelFormat(), image::PF_A8R8G8B8);
    auto *pixels = reinterpret_cast<const uint32_t *>(second->image->GetData()->GetData());
    EXPECT_THAT(pixels[0], testing::AnyOf(0xFFFF7F00u, 0xFFFF8000u));
    EXPECT_EQ(pixels[64 * 31], 0xFF0000FFu);

    platform::DestroyWindow(window_);
    manager_.SetCapture(first);
    manager_.PresentMain();
    EXPECT_EQ(first->calls, 2);
    EXPECT_EQ(first->image, nullptr) << "there is no window to take a picture of";
}

TEST_F(GLContextMgrTest, KeepsTheContextOnItsWindow) {
    TakeLog();
    EXPECT_FALSE(manager_.SetWindow(window_));
    EXPECT_FALSE(manager_.SetWindow(window_ + 1));
    EXPECT_EQ(TakeLog(), "error: Same window, no need to set.\n"
                         "error: WGLContext cannot reset window without reset context!\n");
    int width = 0, height = 0;
    manager_.GetWindowSize(width, height);
    EXPECT_EQ(std::pair(width, height), std::pair(64, 32));
}

} // namespace
} // namespace kivo::gl
