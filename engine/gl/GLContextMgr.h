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

// What a context shall be like, and then what it is like.
struct GLContextParams {
    GLInterface type = GLInterface::GL;
    platform::WindowHandle window = 0;
    uint8_t swapInterval = 0; // refreshes of the screen that a frame waits for
    uint8_t depthBits = 24;
    uint8_t stencilBits = 8;
    uint8_t samples = 1; // a pixel; 1 without multisampling
    uint8_t colorBits = 24;
    bool debug = false;
};

struct GLContextInfo {
    uint32_t id = 0;
    GLContextParams params;
    uint32_t boundThread = 0; // that has the context current; 0 none
    uint32_t creatorThread = 0;
    std::unique_ptr<GLStateCache> stateCache;
};

// Asks once for a picture of the next frame.
class ICapture {
public:
    virtual ~ICapture() = default;
    // Empty when there is no picture to be had. Runs where the frame is presented.
    virtual void OnCaptured(std::shared_ptr<image::Surface> image) = 0;
};

// All OpenGL contexts of the program: the main one, which draws on the window, and its clones, which let other threads
// work on the same objects. Ids begin at 1 and are never given twice; 0 is no context. Any thread may call, except
// where it says otherwise; failures are logged.
class GLContextMgr {
public:
    static GLContextMgr &Instance();

    virtual ~GLContextMgr() = default;
    GLContextMgr(const GLContextMgr &) = delete;
    GLContextMgr &operator=(const GLContextMgr &) = delete;

    // Also loads OpenGL and leaves the context current. Main thread.
    uint32_t CreateMainContext(const GLContextParams &params);
    uint32_t CloneContext(uint32_t source);
    // For the calling thread; 0 leaves it without a context, as its end does.
    bool MakeCurrent(uint32_t id);
    // The main context goes last.
    bool DestroyContext(uint32_t id);
    bool DestroyAllContexts();

    // Null when there is no such context; valid until it is destroyed.
    const GLContextInfo *GetContextInfo(uint32_t id) const;
    GLStateCache *GetStateCache(uint32_t id) const;
    void ListContextIds(std::vector<uint32_t> &ids) const;
    uint32_t GetMainContextId() const { return mainContextId_; }

    // Of the calling thread. These two are hot and take no lock.
    static uint32_t GetCurrentContextId();
    static GLStateCache *GetCurrentStateCache();

    // Shows the frame. False unless the calling thread has the main context.
    bool PresentMain();
    bool SetWindow(platform::WindowHandle window);
    platform::WindowHandle GetMainWindow() const;
    // Every request is answered at the next PresentMain.
    void SetCapture(std::shared_ptr<ICapture> capture);

    // Takes deleted objects out of all caches: their names will be given to new ones.
    void OnBuffersDeleted(std::span<const GLuint> names);
    void OnFramebuffersDeleted(std::span<const GLuint> names);
    void OnProgramDeleted(GLuint name);
    void OnRenderbuffersDeleted(std::span<const GLuint> names);
    void OnTexturesDeleted(std::span<const GLuint> names);
    void OnVertexArraysDeleted(std::span<const GLuint> names);

    // --- What differs by platform.

    // For InitGLInterface.
    virtual GetProcFunction GetLoaderFunction() = 0;
    // Of the client area; 0 x 0 when it is not known.
    virtual void GetWindowSize(int &width, int &height) = 0;
    // For the thread that has the main context, before each frame. Costs nothing while the size stays.
    virtual void FitToWindow() = 0;
    virtual bool SetBufferSize(int width, int height) = 0;
    // Both for the thread that has the main context, between two frames.
    virtual void SetSwapInterval(uint8_t refreshes) = 0;
    // Answers how many a pixel has then. Another framebuffer may stand for the window:
    // GLStateCache::defaultFramebuffer.
    virtual uint8_t SetSamples(uint8_t samples) = 0;

protected:
    GLContextMgr() = default;

    // Both give a new id from NextId, or 0. The first writes what it got into the parameters.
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
    mutable std::mutex mutex_; // for the two below
    mutable std::map<uint32_t, GLContextInfo> contexts_;
    std::vector<std::shared_ptr<ICapture>> captures_;
};

} // namespace kivo::gl
