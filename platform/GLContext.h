#pragma once

#include "platform/Window.h"

#include <atomic>
#include <memory>

namespace platform {

// What a window shall be drawn with, and then what it is drawn with: the nearest that the system has. A pixel always
// has one sample.
struct GLFormat {
    int colorBits = 24;
    int depthBits = 24;
    int stencilBits = 8;
    bool debug = false;
};

// An OpenGL context of the compatibility profile, version 3.3 or later. One thread at a time may have it current. Off
// the screen it draws all the same, into memory of the window's size.
class GLContext {
public:
    // For the main thread. A window has at most one. Null when the system refuses.
    static std::shared_ptr<GLContext> Create(WindowHandle window, GLFormat &format);
    // One that shares nothing and shows nothing, to ask the driver what it can do.
    static std::shared_ptr<GLContext> CreateWithoutWindow();
    // A context without a window, for another thread, that has all its objects in common with this one.
    std::shared_ptr<GLContext> CreateShared() const;

    ~GLContext();
    GLContext(const GLContext &) = delete;
    GLContext &operator=(const GLContext &) = delete;

    // For the calling thread. False when another thread has it.
    bool MakeCurrent();
    // Leaves the calling thread without a context.
    static bool Release();

    // Shows what was drawn. For a window's context while it is current.
    bool SwapBuffers();
    // Before each frame. Likewise.
    bool FitToWindow();
    // How many refreshes of the screen SwapBuffers waits for. Likewise.
    bool SetSwapInterval(int refreshes);
    // Of the client area; 0 x 0 while the window is minimised, when it is gone and without one. Any thread.
    Size GetWindowSize() const;

    // The function of that name, or null. It may be one that the current context does not support.
    static void *GetFunction(const char *name);

private:
    using SharedSize = std::shared_ptr<const std::atomic<Size>>;

    GLContext() = default;
    // As EGL gives them.
    void *context_ = nullptr;
    void *config_ = nullptr;
    void *surface_ = nullptr;
    SharedSize windowSize_; // null without a window
    Size bufferSize_;       // of the memory that stands for a window off the screen; 0 x 0 on it
    bool debug_ = false;
};

} // namespace platform
