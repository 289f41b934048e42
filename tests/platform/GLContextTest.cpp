#include "platform/GLContext.h"

#include <gtest/gtest.h>

#include <thread>

using namespace platform;

namespace {

template <class Function>
Function Get(const char *name) {
    return reinterpret_cast<Function>(GLContext::GetFunction(name));
}

class GLContextTest : public testing::Test {
protected:
    GLContextTest() {
        RegisterWindowClass({.name = "GL", .procedure = DefaultWindowProc});
        window_ = CreateWindow("GL", "", style::Visible, {0, 0, 64, 32});
        context_ = GLContext::Create(window_, format_);
    }
    ~GLContextTest() override {
        GLContext::Release();
        context_.reset();
        DestroyWindow(window_);
        UnregisterWindowClass("GL");
        while (TakeMessage()) {
        }
    }

    // Fills the window with a color, and returns the color of one pixel.
    uint32_t Draw(float red, int x, int y) {
        Get<void (*)(float, float, float, float)>("glClearColor")(red, 0, 0, 1);
        Get<void (*)(unsigned)>("glClear")(0x4000);
        uint32_t pixel = 0;
        Get<void (*)(int, int, int, int, unsigned, unsigned, void *)>("glReadPixels")(x, y, 1, 1, 0x1908, 0x1401,
                                                                                      &pixel);
        return pixel;
    }

    WindowHandle window_ = 0;
    GLFormat format_{.debug = true};
    std::shared_ptr<GLContext> context_;
};

TEST_F(GLContextTest, HasTheNearestFormatAndARecentVersion) {
    ASSERT_TRUE(context_);
    EXPECT_EQ(format_.colorBits, 24);
    EXPECT_GE(format_.depthBits, 24);
    EXPECT_EQ(format_.stencilBits, 8);
    ASSERT_TRUE(context_->MakeCurrent());
    auto getString = Get<const char *(*)(unsigned)>("glGetString");
    EXPECT_GE(std::string(getString(0x1F02)), "3.3");
}

TEST_F(GLContextTest, DrawsInTheSizeOfTheWindow) {
    ASSERT_TRUE(context_ && context_->MakeCurrent());
    EXPECT_EQ(Draw(1, 63, 31), 0xFF0000FF);
    EXPECT_TRUE(context_->SwapBuffers());
    ResizeWindow(window_, {200, 100});
    EXPECT_EQ(context_->GetWindowSize(), (Size{200, 100}));
    EXPECT_TRUE(context_->FitToWindow());
    EXPECT_EQ(Draw(1, 199, 99), 0xFF0000FF);
}

TEST_F(GLContextTest, SharesObjectsWithAnotherThread) {
    ASSERT_TRUE(context_ && context_->MakeCurrent());
    auto shared = context_->CreateShared();
    ASSERT_TRUE(shared);
    unsigned texture = 0;
    std::thread([&] {
        EXPECT_FALSE(context_->MakeCurrent()) << "the main thread has it";
        ASSERT_TRUE(shared->MakeCurrent());
        Get<void (*)(int, unsigned *)>("glGenTextures")(1, &texture);
        Get<void (*)(unsigned, unsigned)>("glBindTexture")(0x0DE1, texture);
        Get<void (*)()>("glFinish")();
        EXPECT_FALSE(shared->SwapBuffers());
        EXPECT_TRUE(GLContext::Release());
    }).join();
    EXPECT_TRUE(Get<uint8_t (*)(unsigned)>("glIsTexture")(texture));
}

} // namespace
