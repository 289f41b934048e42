#define EGL_NO_X11 // its names are macros that conflict with ours

#include "platform/GLContext.h"

#include "platform/Debug.h"
#include "platform/WindowTable.h"

#include <EGL/egl.h>
#include <EGL/eglext.h>

#include <algorithm>
#include <string>
#include <vector>

// Uses EGL with and without a display, because it creates contexts for threads without a window. SDL creates them only
// for windows.

namespace platform {

namespace {

void Report(const char *what) {
    std::string line = std::string(what) + ": EGL error " + std::to_string(eglGetError()) + "\n";
    DebugOutput(line.c_str());
}

// Null without a display.
_XDisplay *Connection() {
    static _XDisplay *const connection = detail::IsHeadless() ? nullptr : detail::OpenConnection();
    return connection;
}

EGLDisplay OpenDisplay() {
    std::vector<std::pair<EGLenum, void *>> platforms{{EGL_PLATFORM_X11_KHR, Connection()}};
    if (detail::IsHeadless())
        platforms = {{EGL_PLATFORM_SURFACELESS_MESA, nullptr}, {EGL_PLATFORM_DEVICE_EXT, nullptr}};
    for (auto [platform, native] : platforms) {
        EGLDisplay display = eglGetPlatformDisplay(platform, native, nullptr);
        if (display && eglInitialize(display, nullptr, nullptr)) return display;
    }
    Report("No OpenGL");
    return EGL_NO_DISPLAY;
}

// Never terminated, because drivers do not unload well.
EGLDisplay Display() {
    static const EGLDisplay display = OpenDisplay();
    return display;
}

int Attribute(EGLConfig config, EGLint name) {
    EGLint value = 0;
    eglGetConfigAttrib(Display(), config, name, &value);
    return value;
}

int ColorBits(EGLConfig config) {
    return Attribute(config, EGL_RED_SIZE) + Attribute(config, EGL_GREEN_SIZE) + Attribute(config, EGL_BLUE_SIZE);
}

// How far a format is from the wanted one. Too little of something weighs more than too much, and a missing stencil
// buffer more than a coarse depth.
int Distance(EGLConfig config, const GLFormat &wanted) {
    auto miss = [](int has, int wants, int weight) { return has < wants ? (wants - has) * weight : has - wants; };
    return miss(ColorBits(config), wanted.colorBits, 100) +
           miss(Attribute(config, EGL_DEPTH_SIZE), wanted.depthBits, 10) +
           miss(Attribute(config, EGL_STENCIL_SIZE), wanted.stencilBits, 100) +
           miss(Attribute(config, EGL_ALPHA_SIZE), 0, 1);
}

// Returns the usable formats, the best first. `visual` is the X visual of the window, which the format must match, or 0
// without a display.
std::vector<EGLConfig> FindConfigs(const GLFormat &wanted, int visual) {
    const EGLint surface = visual ? EGL_WINDOW_BIT : EGL_PBUFFER_BIT;
    const EGLint needed[] = {EGL_SURFACE_TYPE, surface, EGL_RENDERABLE_TYPE, EGL_OPENGL_BIT, EGL_NONE};
    EGLint count = 0;
    eglChooseConfig(Display(), needed, nullptr, 0, &count);
    std::vector<EGLConfig> configs(static_cast<size_t>(count));
    eglChooseConfig(Display(), needed, configs.data(), count, &count);
    std::erase_if(configs, [&](EGLConfig config) {
        return Attribute(config, EGL_SAMPLES) > 1 || (visual && Attribute(config, EGL_NATIVE_VISUAL_ID) != visual);
    });
    std::ranges::stable_sort(configs, {}, [&](EGLConfig config) { return Distance(config, wanted); });
    return configs;
}

EGLContext CreateContext(EGLConfig config, EGLContext shared, bool debug) {
    eglBindAPI(EGL_OPENGL_API);
    const EGLint attributes[] = {EGL_CONTEXT_MAJOR_VERSION,
                                 3,
                                 EGL_CONTEXT_MINOR_VERSION,
                                 3,
                                 EGL_CONTEXT_OPENGL_PROFILE_MASK,
                                 EGL_CONTEXT_OPENGL_COMPATIBILITY_PROFILE_BIT,
                                 EGL_CONTEXT_FLAGS_KHR, // EGL 1.4 has no attribute for debugging
                                 debug ? EGL_CONTEXT_OPENGL_DEBUG_BIT_KHR : 0,
                                 EGL_NONE};
    return eglCreateContext(Display(), config, shared, attributes);
}

EGLSurface CreateBuffer(EGLConfig config, Size size) {
    const EGLint attributes[] = {EGL_WIDTH, size.width, EGL_HEIGHT, size.height, EGL_NONE};
    return eglCreatePbufferSurface(Display(), config, attributes);
}

} // namespace

std::shared_ptr<GLContext> GLContext::Create(WindowHandle window, GLFormat &format) {
    const auto *record = detail::FindWindow(window);
    if (!record || !Display()) return nullptr;
    detail::NativeWindow native = detail::GetNativeWindow(*record);
    const std::vector<EGLConfig> configs = FindConfigs(format, native.visual);
    if (configs.empty()) {
        Report("No OpenGL format fits the window");
        return nullptr;
    }
    std::shared_ptr<GLContext> made(new GLContext);
    made->debug_ = format.debug;
    made->windowSize_ = record->drawable;
    if (!native.window) made->bufferSize_ = GetClientSize(window);
    // If a second graphics card draws, the driver lists each format twice, and only one of the two works with windows.
    for (EGLConfig config : configs) {
        made->config_ = config;
        made->surface_ = native.window ? eglCreateWindowSurface(Display(), config, native.window, nullptr)
                                       : CreateBuffer(config, made->bufferSize_);
        if (made->surface_) break;
    }
    EGLConfig config = made->config_;
    made->context_ = made->surface_ ? CreateContext(config, nullptr, format.debug) : nullptr;
    if (!made->context_) {
        Report("No OpenGL context");
        return nullptr;
    }
    format = {.colorBits = ColorBits(config),
              .depthBits = Attribute(config, EGL_DEPTH_SIZE),
              .stencilBits = Attribute(config, EGL_STENCIL_SIZE),
              .debug = format.debug};
    return made;
}

std::shared_ptr<GLContext> GLContext::CreateWithoutWindow() {
    if (!Display()) return nullptr;
    GLContext none;
    const std::vector<EGLConfig> configs = FindConfigs({}, 0);
    if (!configs.empty()) none.config_ = configs.front();
    return none.CreateShared();
}

std::shared_ptr<GLContext> GLContext::CreateShared() const {
    std::shared_ptr<GLContext> made(new GLContext);
    made->config_ = config_;
    made->debug_ = debug_;
    made->context_ = CreateContext(config_, context_, debug_);
    if (made->context_) return made;
    Report("No shared OpenGL context");
    return nullptr;
}

GLContext::~GLContext() {
    if (context_) eglDestroyContext(Display(), context_);
    if (surface_) eglDestroySurface(Display(), surface_);
}

bool GLContext::MakeCurrent() {
    eglBindAPI(EGL_OPENGL_API); // each thread starts with another API
    return eglMakeCurrent(Display(), surface_, surface_, context_);
}

bool GLContext::Release() {
    eglBindAPI(EGL_OPENGL_API);
    return eglMakeCurrent(Display(), EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
}

// With a display, the system itself adapts to the window after each SwapBuffers.
bool GLContext::FitToWindow() {
    Size size = GetWindowSize();
    if (bufferSize_ == Size{} || size == bufferSize_ || size == Size{}) return true;
    EGLSurface former = surface_;
    surface_ = CreateBuffer(config_, size);
    bufferSize_ = size;
    bool fits = surface_ && MakeCurrent();
    eglDestroySurface(Display(), former);
    return fits;
}

// Without a display there is nothing to swap, and the driver would queue up the commands of frame after frame, so flush
// them. A minimized window shows nothing either, and on some desktops swapping it would take a second.
bool GLContext::SwapBuffers() {
    static const auto flush = reinterpret_cast<void (*)()>(GetFunction("glFlush"));
    const bool isOffscreen = bufferSize_ != Size{}, isMinimized = GetWindowSize() == Size{};
    if ((isOffscreen || isMinimized) && flush) flush();
    if (Connection() && !detail::IsConnected(Connection())) return false;
    return surface_ && (isMinimized || eglSwapBuffers(Display(), surface_));
}

bool GLContext::SetSwapInterval(int refreshes) { return surface_ && eglSwapInterval(Display(), refreshes); }

Size GLContext::GetWindowSize() const { return windowSize_ ? windowSize_->load() : Size{}; }

void *GLContext::GetFunction(const char *name) { return reinterpret_cast<void *>(eglGetProcAddress(name)); }

} // namespace platform
