/*
 * Declares the desktop context manager, which supplies the platform-specific steps that
 * GLContextMgr leaves open. It maps ids to shared contexts and keeps the state of the main window
 * beside them.
 */
#pragma once

#include "engine/gl/GLContextMgr.h"
#include "engine/gl/MultisampleBuffer.h"
#include "platform/Window.h"

namespace platform {
class GLContext;
}

namespace kivo::gl {

// Creates contexts on desktop systems.
class GLContextMgrWin32 : public GLContextMgr {
public:
    // With a null loader, InitGLInterface skips the extension list and relies on its fixed desktop
    // capabilities.
    GetProcFunction GetLoaderFunction() override { return nullptr; }
    void GetWindowSize(int &width, int &height) override;
    void FitToWindow() override;
    bool SetBufferSize(int width, int height) override;
    void SetSwapInterval(uint8_t refreshes) override;
    uint8_t SetSamples(uint8_t samples) override;

protected:
    uint32_t DoCreateMainContext(GLContextParams &params, GLStateCache &cache) override;
    uint32_t DoCloneContext(uint32_t source, GLStateCache &cache) override;
    bool DoMakeCurrent(uint32_t id) override;
    bool DoDestroyContext(uint32_t id) override;
    bool DoPresent() override;
    // Always returns false, because a context cannot change its window.
    bool DoSetWindow(platform::WindowHandle window) override;
    void DoEnableDebugOutput() override;

private:
    struct Entry {
        std::shared_ptr<platform::GLContext> context;
        bool debug = false;
    };
    const Entry *FindEntry(uint32_t id) const;

    std::map<uint32_t, Entry> entries_;
    // Also stored in entries_. Kept separately so that DoPresent can reach it without touching the
    // map. Null until the main context is created and after it is destroyed.
    std::shared_ptr<platform::GLContext> main_;
    MultisampleBuffer samples_;
    // Remembered for DoMakeCurrent, which applies it to the main context.
    int swapInterval_ = 0;
    platform::WindowHandle window_ = 0;
    platform::Size fittedSize_; // window size at the start of the frame
};

} // namespace kivo::gl
