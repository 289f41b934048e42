#pragma once

#include "engine/gl/GLInterface.h"
#include "engine/gl/GLStateCache.h"
#include "platform/Message.h"

#include <map>
#include <memory>
#include <mutex>
#include <span>
#include <vector>

namespace kivo::image {
class Surface;
}

namespace kivo::gl {

// The requested properties of a context. After its creation, the actual ones.
struct GLContextParams {
    GLInterface type = GLInterface::GL;
    platform::WindowHandle window = 0;
    uint8_t swapInterval = 0; // screen refreshes per frame to wait for; 0: no vsync
    uint8_t depthBits = 24;
    uint8_t stencilBits = 8;
    uint8_t samples = 1; // samples per pixel; 1: no multisampling
    uint8_t colorBits = 24;
    bool debug = false;
};

struct GLContextInfo {
    uint32_t id = 0;
    GLContextParams params;
    uint32_t boundThread = 0; // thread in which the context is current; 0: none
    uint32_t creatorThread = 0;
    std::unique_ptr<GLStateCache> stateCache;
};

// Receives one image of the next frame.
class ICapture {
public:
    virtual ~ICapture() = default;
    // `image` is null if the capture failed. Called on the thread that presents the frame.
    virtual void OnCaptured(std::shared_ptr<image::Surface> image) = 0;
};

// All OpenGL contexts of the process: the main context, which draws to the window, and its clones, which let other
// threads work on the same objects. Ids start at 1 and are never reused; 0 means no context. All functions are
// thread-safe unless noted otherwise, and log their errors.
class GLContextMgr {
public:
    static GLContextMgr &Instance();

    virtual ~GLContextMgr() = default;
    GLContextMgr(const GLContextMgr &) = delete;
    GLContextMgr &operator=(const GLContextMgr &) = delete;

    // Also loads the OpenGL functions, and makes the context current. Main thread only.
    uint32_t CreateMainContext(const GLContextParams &params);
    uint32_t CloneContext(uint32_t source);
    // Makes the context current on the calling thread. 0 releases the thread's context; this also happens when a thread
    // ends.
    bool MakeCurrent(uint32_t id);
    // The main context must be destroyed last.
    bool DestroyContext(uint32_t id);
    bool DestroyAllContexts();

    // Both return null if the context does not exist. The result is valid until the context is destroyed.
    const GLContextInfo *GetContextInfo(uint32_t id) const;
    GLStateCache *GetStateCache(uint32_t id) const;
    void ListContextIds(std::vector<uint32_t> &ids) const;
    uint32_t GetMainContextId() const { return mainContextId_; }

    // Return the calling thread's context. Hot path, without a lock.
    static uint32_t GetCurrentContextId();
    static GLStateCache *GetCurrentStateCache();

    // Presents the frame. Returns false unless the calling thread has the main context.
    bool PresentMain();
    bool SetWindow(platform::WindowHandle window);
    platform::WindowHandle GetMainWindow() const;
    // Each capture is called once, at the next PresentMain.
    void SetCapture(std::shared_ptr<ICapture> capture);

    // Remove deleted objects from all state caches, because OpenGL reuses their names.
    void OnBuffersDeleted(std::span<const GLuint> names);
    void OnFramebuffersDeleted(std::span<const GLuint> names);
    void OnProgramDeleted(GLuint name);
    void OnRenderbuffersDeleted(std::span<const GLuint> names);
    void OnTexturesDeleted(std::span<const GLuint> names);
    void OnVertexArraysDeleted(std::span<const GLuint> names);

    // --- Platform-specific functions

    // Returns the `getProc` argument for InitGLInterface.
    virtual GetProcFunction GetLoaderFunction() = 0;
    // Returns the size of the client area; 0 x 0 if it is unknown.
    virtual void GetWindowSize(int &width, int &height) = 0;
    // Call before each frame, on the thread that has the main context. Costs nothing if the size has not changed.
    virtual void FitToWindow() = 0;
    virtual bool SetBufferSize(int width, int height) = 0;
    // Call these two between frames, on the thread that has the main context.
    virtual void SetSwapInterval(uint8_t refreshes) = 0;
    // Returns the number of samples per pixel that is actually used. May replace the framebuffer that represents the
    // window, see GLStateCache::defaultFramebuffer.
    virtual uint8_t SetSamples(uint8_t samples) = 0;

protected:
    GLContextMgr() = default;

    // Both return a new id from NextId, or 0 if they fail. DoCreateMainContext writes the actual properties to
    // `params`.
    virtual uint32_t DoCreateMainContext(GLContextParams &params, GLStateCache &cache) = 0;
    virtual uint32_t DoCloneContext(uint32_t source, GLStateCache &cache) = 0;
    virtual bool DoMakeCurrent(uint32_t id) = 0;
    virtual bool DoDestroyContext(uint32_t id) = 0;
    virtual bool DoPresent() = 0;
    virtual bool DoSetWindow(platform::WindowHandle window) = 0;
    virtual void DoEnableDebugOutput() = 0;

    static uint32_t NextId();
    std::vector<std::shared_ptr<ICapture>> TakeCaptures();

private:
    bool SetUpMainContext(GLContextInfo &info);
    GLContextInfo *Find(uint32_t id) const;
    bool MakeCurrentLocked(uint32_t id);
    bool ReleaseLocked();
    bool DestroyLocked(uint32_t id);
    template <class Clear>
    void ForEachCache(std::span<const GLuint> names, Clear clear);

    uint32_t mainContextId_ = 0;
    mutable std::mutex mutex_; // protects contexts_ and captures_
    mutable std::map<uint32_t, GLContextInfo> contexts_;
    std::vector<std::shared_ptr<ICapture>> captures_;
};

} // namespace kivo::gl
