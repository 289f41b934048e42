/*
 * Implements desktop OpenGL contexts on top of platform::GLContext. Creating or cloning a context
 * stores it in entries_ under a new id, which DoMakeCurrent and DoDestroyContext look up later.
 * The main context is also held in main_, which the window and frame functions use directly. A
 * frame starts with FitToWindow, which records the window size, and ends with DoPresent, which
 * resolves the samples, serves the captures and swaps the buffers. SetSamples redirects drawing by
 * changing defaultFramebuffer in the state cache.
 */
#include "engine/gl/GLContextMgrWin32.h"

#include "engine/gl/GLLog.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Surface.h"
#include "platform/GLContext.h"

#include <algorithm>
#include <cstring>

namespace kivo::gl {

namespace {

void WriteDebugMessage(GLenum source, GLenum type, GLuint id, GLenum severity, GLsizei length, const GLchar *message,
                       const void *userParam) {
    GLLogInfo(0, "GLDebug: %d %d %d %d %d %s %p", source, type, id, severity, length, message, userParam);
}

// Reads the frame that is about to be presented. Null if the window has no size.
std::shared_ptr<image::Surface> ReadBackBuffer(platform::Size size, bool hasChanged) {
    constexpr uint32_t alignShift = 2; // rows are padded to 32-bit words
    if (size.width <= 0 || size.height <= 0) return nullptr;
    auto surface = std::make_shared<image::Surface>(static_cast<uint32_t>(size.width),
                                                    static_cast<uint32_t>(size.height), image::PF_A8R8G8B8, alignShift);
    image::SurfaceData *pixels = surface->GetData().get();
    if (!pixels) return nullptr;
    // If the window has been resized during the frame, the areas that the frame does not cover are black.
    if (hasChanged) std::memset(pixels->GetData(), 0, pixels->GetSize());
    // OpenGL starts with the bottom row. Some drivers can flip the image at no cost.
    const auto *extensions = reinterpret_cast<const char *>(glGetString(GL_EXTENSIONS));
    // The string can be null, for example in a core profile, where GL_EXTENSIONS cannot be queried
    // this way. The rows are then flipped on the CPU.
    const bool driverTurns = extensions && std::strstr(extensions, "GL_MESA_pack_invert");
    glBindFramebuffer(GL_READ_FRAMEBUFFER, 0);
    // Must match the row padding of the surface, which was created with the same shift: 1 << 2 is
    // 4 bytes.
    glPixelStorei(GL_PACK_ALIGNMENT, 1 << alignShift);
    if (driverTurns) glPixelStorei(GL_PACK_INVERT_MESA, 1);
    glReadPixels(0, 0, size.width, size.height, GL_BGRA, GL_UNSIGNED_BYTE, pixels->GetData());
    // The setting stays in the context, so it is switched off again. Otherwise later reads would
    // be turned too.
    if (driverTurns)
        glPixelStorei(GL_PACK_INVERT_MESA, 0);
    else
        pixels->FlipVertical();
    return surface;
}

// The driver chooses the nearest format that it supports.
void WarnOfPoorFormat(const GLContextParams &wanted, const platform::GLFormat &given) {
    if (wanted.stencilBits && !given.stencilBits)
        GLLogWarning("Cannot create a GL device with stencil buffer, disabling stencil shadows.");
    if (wanted.depthBits > given.depthBits)
        GLLogWarning("Cannot create a GL device context with depth buffer bits %u.Will try %u bit", wanted.depthBits,
                     unsigned(given.depthBits));
}

} // namespace

GLContextMgr &GLContextMgr::Instance() {
    // Never deleted, because threads may draw until the process ends.
    static GLContextMgr &manager = *new GLContextMgrWin32;
    return manager;
}

uint32_t GLContextMgrWin32::DoCreateMainContext(GLContextParams &params, GLStateCache &cache) {
    cache.defaultFramebuffer = 0;
    // A request for OpenGL ES fails here, before an id is used up.
    if (params.type != GLInterface::GL) return 0;
    platform::GLFormat format{.colorBits = params.colorBits,
                              .depthBits = params.depthBits,
                              .stencilBits = params.stencilBits,
                              .debug = params.debug};
    auto context = platform::GLContext::Create(params.window, format);
    if (!context) {
        GLLogError("Failed to create primary WGLContext.");
        return 0;
    }
    // Must run before the lines below replace the wanted values in `params` with the given ones.
    WarnOfPoorFormat(params, format);
    params.colorBits = static_cast<uint8_t>(format.colorBits);
    params.depthBits = static_cast<uint8_t>(format.depthBits);
    params.stencilBits = static_cast<uint8_t>(format.stencilBits);
    params.debug = format.debug;

    const uint32_t id = NextId();
    // Copied here and moved only afterwards, so that entries_ and main_ share one context. The
    // swap interval is just stored, since DoMakeCurrent applies it.
    entries_[id] = {context, format.debug};
    swapInterval_ = params.swapInterval;
    main_ = std::move(context);
    window_ = params.window;
    return id;
}

uint32_t GLContextMgrWin32::DoCloneContext(uint32_t source, GLStateCache &cache) {
    cache.defaultFramebuffer = 0;
    const Entry *original = FindEntry(source);
    // An unknown source id takes the same error path as a failed creation.
    auto context = original ? original->context->CreateShared() : nullptr;
    if (!context) {
        GLLogError("Failed to share wglcontext");
        return 0;
    }
    const uint32_t id = NextId();
    // `original` is still valid here, because inserting into a std::map does not move its
    // elements.
    entries_[id] = {std::move(context), original->debug};
    return id;
}

const GLContextMgrWin32::Entry *GLContextMgrWin32::FindEntry(uint32_t id) const {
    auto found = entries_.find(id);
    return found == entries_.end() ? nullptr : &found->second;
}

bool GLContextMgrWin32::DoMakeCurrent(uint32_t id) {
    if (!id) return platform::GLContext::Release();
    const Entry *entry = FindEntry(id);
    if (!entry || !entry->context->MakeCurrent()) return false;
    // The interval may have been stored before the context was current, so it is applied whenever
    // the main context becomes current. Clones do not present and are left alone.
    if (entry->context == main_) main_->SetSwapInterval(swapInterval_);
    if (entry->debug) DoEnableDebugOutput();
    return true;
}

bool GLContextMgrWin32::DoDestroyContext(uint32_t id) {
    const Entry *entry = FindEntry(id);
    if (!entry) return false;
    // main_ is a second reference to the context. If it were kept, the context would outlive its
    // entry.
    if (entry->context == main_) {
        main_.reset();
        samples_ = {};
        window_ = 0;
    }
    return entries_.erase(id) != 0;
}

// Do not access entries_ here: other threads may be cloning contexts.
bool GLContextMgrWin32::DoPresent() {
    // The order matters: ReadBackBuffer reads framebuffer 0, so the samples must be resolved
    // before it, and the back buffer is undefined after the swap.
    samples_.Resolve();
    const platform::Size size = main_->GetWindowSize();
    // If FitToWindow saw 800 x 600 and the window is now 1000 x 600, the image is 1000 pixels wide
    // and is cleared before the read.
    for (const auto &capture : TakeCaptures()) capture->OnCaptured(ReadBackBuffer(size, size != fittedSize_));
    return main_->SwapBuffers();
}

bool GLContextMgrWin32::DoSetWindow(platform::WindowHandle window) {
    GLLogError(window == window_ ? "Same window, no need to set."
                                 : "WGLContext cannot reset window without reset context!");
    return false;
}

// Needed once for each context. Calling it again has no effect.
void GLContextMgrWin32::DoEnableDebugOutput() {
    const Entry *entry = FindEntry(GetMainContextId());
    // Tests the flag of the main context even if a clone is current; clones copy the flag of their
    // source. While the interface is NONE the GL functions are not loaded, so nothing may be
    // called yet.
    if (!entry || !entry->debug || GetGLInterface() == GLInterface::NONE || !glDebugMessageCallback) return;
    glEnable(GL_DEBUG_OUTPUT);
    glDebugMessageCallback(WriteDebugMessage, nullptr);
}

void GLContextMgrWin32::GetWindowSize(int &width, int &height) {
    platform::Size size = main_ ? main_->GetWindowSize() : platform::Size{};
    width = size.width;
    height = size.height;
}

void GLContextMgrWin32::FitToWindow() {
    if (!main_) return;
    // Measured once, so that samples_ and the comparison in DoPresent use the same size even if
    // the window changes in between.
    fittedSize_ = main_->GetWindowSize();
    main_->FitToWindow();
    samples_.FitTo(fittedSize_);
}

void GLContextMgrWin32::SetSwapInterval(uint8_t refreshes) {
    swapInterval_ = refreshes;
    main_->SetSwapInterval(refreshes);
}

uint8_t GLContextMgrWin32::SetSamples(uint8_t samples) {
    const uint8_t given = samples_.SetSamples(samples, main_->GetWindowSize());
    // The caller has the main context, so this changes the main cache. The caches of clones keep
    // framebuffer 0.
    GetCurrentStateCache()->defaultFramebuffer = samples_.GetFramebuffer();
    return given;
}

bool GLContextMgrWin32::SetBufferSize(int, int) {
    GLLogError("GLContextMgrWin32 cannot set buffer size.");
    return false;
}

} // namespace kivo::gl
