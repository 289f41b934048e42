#pragma once

#include "platform/Window.h"

#include <atomic>
#include <memory>

namespace platform {

// Pixel format of a window. Create gets the requested format and replaces it with the actual one, which is the closest
// that the system has. There is no multisampling.
struct GLFormat {
    int colorBits = 24;
    int depthBits = 24;
    int stencilBits = 8;
    bool debug = false;
};

// An OpenGL context with the compatibility profile, version 3.3 or later. Only one thread at a time can have it
// current. Without a display, it draws into memory of the window's size.
class GLContext {
public:
    // Creates the context of a window, which can have only one. Null on failure. Main thread only.
    static std::shared_ptr<GLContext> Create(WindowHandle window, GLFormat &format);
    // Creates a context without a window that shares nothing, to query the driver's capabilities.
    static std::shared_ptr<GLContext> CreateWithoutWindow();
    // Creates a context without a window, for another thread. It shares all objects with this one.
    std::shared_ptr<GLContext> CreateShared() const;

    ~GLContext();
    GLContext(const GLContext &) = delete;
    GLContext &operator=(const GLContext &) = delete;

    // Makes the context current on the calling thread. False if another thread has it.
    bool MakeCurrent();
    // Leaves the calling thread without a context.
    static bool Release();

    // Shows the frame. Call it on the context of a window, while that is current.
    bool SwapBuffers();
    // Adapts the buffer to the window's size. Call it before each frame, under the same conditions.
    bool FitToWindow();
    // Sets how many screen refreshes SwapBuffers waits for. Same conditions.
    bool SetSwapInterval(int refreshes);
    // Size of the client area. 0 x 0 if the window is minimized or closed, or if there is none. Any thread.
    Size GetWindowSize() const;

    // Returns an OpenGL function, or null. The current context may not support the function even if it is not null.
    static void *GetFunction(const char *name);

private:
    using SharedSize = std::shared_ptr<const std::atomic<Size>>;

    GLContext() = default;
    // Handles of EGL.
    void *context_ = nullptr;
    void *config_ = nullptr;
    void *surface_ = nullptr;
    SharedSize windowSize_; // null without a window
    Size bufferSize_;       // size of the buffer that replaces a window without a display, otherwise 0 x 0
    bool debug_ = false;
};

} // namespace platform
