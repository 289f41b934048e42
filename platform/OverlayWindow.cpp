#include "platform/OverlayWindow.h"

#include "platform/WindowTable.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <X11/extensions/shape.h>

#include <algorithm>
#include <cstring>
#include <utility>

namespace platform {

static Area Intersect(const Area &a, const Area &b) {
    const int64_t x = std::max(a.x, b.x), y = std::max(a.y, b.y);
    const Area both{x, y, std::min(a.x + a.width, b.x + b.width) - x, std::min(a.y + a.height, b.y + b.height) - y};
    return both.IsEmpty() ? Area{} : both;
}

// A child of the owner's X window, with an X connection of its own. So SDL does not get its events, and closing the
// connection cleans up everything. X destroys the window together with its owner. A request for a destroyed window
// would end the program, so every request is completed at once, and none is made without an owner.
struct OverlayWindow::Native {
    ~Native() {
        if (display) XCloseDisplay(display);
    }
    bool Open(Window parent, Mouse mouse);
    void Paint(std::vector<uint32_t> &pixels, int width, int height);

    Display *display = nullptr;
    XVisualInfo visual{};
    Window window = 0;
};

bool OverlayWindow::Native::Open(Window parent, Mouse mouse) {
    display = detail::OpenConnection();
    if (!display || !XMatchVisualInfo(display, DefaultScreen(display), 24, TrueColor, &visual)) return false;
    XSetWindowAttributes attributes{};
    attributes.colormap = XCreateColormap(display, DefaultRootWindow(display), visual.visual, AllocNone);
    attributes.event_mask = ExposureMask | ButtonPressMask;
    attributes.do_not_propagate_mask = ButtonReleaseMask | PointerMotionMask;
    window = XCreateWindow(display, parent, 0, 0, 1, 1, 0, visual.depth, InputOutput, visual.visual,
                           CWBackPixel | CWBorderPixel | CWColormap | CWEventMask | CWDontPropagate, &attributes);
    // Use an empty input shape. If X only propagated the events to the owner, SDL would miss it when the pointer jumps
    // across the edge.
    if (mouse == Mouse::PassedOn) XShapeCombineRectangles(display, window, ShapeInput, 0, 0, nullptr, 0, ShapeSet, 0);
    XSync(display, False);
    return true;
}

void OverlayWindow::Native::Paint(std::vector<uint32_t> &pixels, int width, int height) {
    XImage *image = XCreateImage(display, visual.visual, unsigned(visual.depth), ZPixmap, 0,
                                 reinterpret_cast<char *>(pixels.data()), unsigned(width), unsigned(height), 32, 0);
    if (!image) return;
    image->byte_order = LSBFirst;
    GC context = XCreateGC(display, window, 0, nullptr);
    XPutImage(display, window, context, image, 0, 0, 0, 0, unsigned(width), unsigned(height));
    XFreeGC(display, context);
    XSync(display, False);
    image->data = nullptr; // XDestroyImage must not free the caller's pixels
    XDestroyImage(image);
}

OverlayWindow::OverlayWindow(WindowHandle owner) : owner_(owner) {}
OverlayWindow::~OverlayWindow() = default;

std::unique_ptr<OverlayWindow> OverlayWindow::Create(WindowHandle owner, Mouse mouse) {
    const detail::WindowRecord *record = detail::FindWindow(owner);
    if (!record) return nullptr;
    std::unique_ptr<OverlayWindow> overlay(new OverlayWindow(owner));
    if (const Window parent = detail::GetNativeWindow(*record).window) {
        overlay->native_ = std::make_unique<Native>();
        if (!overlay->native_->Open(parent, mouse)) return nullptr;
    }
    return overlay;
}

bool OverlayWindow::IsOnScreen() const { return native_ && IsWindow(owner_); }

void OverlayWindow::Place(const Area &area) {
    const Size owner = GetClientSize(owner_);
    area_ = area;
    inside_ = Intersect(area, {0, 0, owner.width, owner.height});
    if (!IsOnScreen()) return;
    backBuffer_.assign(size_t(inside_.width * inside_.height), 0);
    needsPaint_ = true;
    if (!inside_.IsEmpty())
        XMoveResizeWindow(native_->display, native_->window, int(inside_.x), int(inside_.y), unsigned(inside_.width),
                          unsigned(inside_.height));
    UpdateMapping();
}

void OverlayWindow::SetVisible(bool isVisible) {
    isVisible_ = isVisible;
    if (IsOnScreen()) UpdateMapping();
}

void OverlayWindow::UpdateMapping() {
    (isVisible_ && !inside_.IsEmpty() ? XMapWindow : XUnmapWindow)(native_->display, native_->window);
    XSync(native_->display, False);
}

void OverlayWindow::Draw(PixelRows pixels, const Area &source, const Area &destination) {
    if (backBuffer_.empty()) return;
    needsPaint_ = true;
    // From here on, coordinates are those of the back buffer.
    const Area whole{0, 0, inside_.width, inside_.height};
    const Area to{destination.x + area_.x - inside_.x, destination.y + area_.y - inside_.y, destination.width,
                  destination.height};
    const Area seen = source.IsEmpty() ? Area{} : Intersect(to, whole);
    if (seen != whole) std::ranges::fill(backBuffer_, 0);

    const auto nearest = [](int64_t at, int64_t toLength, int64_t fromLength) {
        return (2 * at + 1) * fromLength / (2 * toLength);
    };
    std::vector<int64_t> offsets(size_t(seen.width));
    for (int64_t x = seen.x; int64_t & offset : offsets)
        offset = 4 * (source.x + nearest(x++ - to.x, to.width, source.width));
    for (int64_t y = seen.y; y < seen.y + seen.height; ++y) {
        const uint8_t *row = pixels.first + (source.y + nearest(y - to.y, to.height, source.height)) * pixels.pitch;
        uint32_t *out = &backBuffer_[size_t(y * whole.width + seen.x)];
        for (const int64_t offset : offsets) std::memcpy(out++, row + offset, 4);
    }
}

int OverlayWindow::Update() {
    if (!IsOnScreen()) return 0;
    int presses = 0;
    for (XEvent event; XPending(native_->display);) {
        XNextEvent(native_->display, &event);
        needsPaint_ |= event.type == Expose;
        presses += event.type == ButtonPress && event.xbutton.button == Button1;
    }
    if (isVisible_ && !backBuffer_.empty() && std::exchange(needsPaint_, false))
        native_->Paint(backBuffer_, int(inside_.width), int(inside_.height));
    return presses;
}

} // namespace platform
