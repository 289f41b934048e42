#include "platform/ScreenCopy.h"

#include "platform/WindowTable.h"

#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>

#include <algorithm>
#include <memory>

namespace platform {

namespace {

struct Free {
    void operator()(void *block) const { XFree(block); }
    void operator()(Display *display) const { XCloseDisplay(display); }
    void operator()(XImage *image) const { XDestroyImage(image); }
};

bool BelongsTo(Display *display, Window window, int process) {
    Atom type;
    int format;
    unsigned long count = 0, left;
    unsigned char *value = nullptr;
    XGetWindowProperty(display, window, XInternAtom(display, "_NET_WM_PID", False), 0, 1, False, XA_CARDINAL, &type,
                       &format, &count, &left, &value);
    const std::unique_ptr<unsigned char, Free> held(value);
    return count == 1 && format == 32 && *reinterpret_cast<const long *>(value) == process;
}

// Searches the topmost windows first, and their children, because window managers put the programs' windows into
// frames.
Window FindShownWindow(Display *display, Window window, int process) {
    XWindowAttributes attributes;
    if (!XGetWindowAttributes(display, window, &attributes) || attributes.map_state != IsViewable) return None;
    if (BelongsTo(display, window, process)) return window;
    Window root, parent, *children = nullptr;
    unsigned count = 0;
    XQueryTree(display, window, &root, &parent, &children, &count);
    const std::unique_ptr<Window, Free> held(children);
    while (count--)
        if (const Window found = FindShownWindow(display, children[count], process)) return found;
    return None;
}

uint32_t Channel(unsigned long pixel, unsigned long mask) { return mask ? uint32_t((pixel & mask) * 255 / mask) : 0; }

ScreenPicture Copy(Display *display, int process) {
    const Window root = DefaultRootWindow(display), window = FindShownWindow(display, root, process);
    XWindowAttributes own, screen;
    int x, y;
    Window child;
    if (!window || !XGetWindowAttributes(display, window, &own) || !XGetWindowAttributes(display, root, &screen) ||
        !XTranslateCoordinates(display, window, root, 0, 0, &x, &y, &child))
        return {};
    const int left = std::max(x, 0), top = std::max(y, 0);
    const Size size{std::min(x + own.width, screen.width) - left, std::min(y + own.height, screen.height) - top};
    if (size.width <= 0 || size.height <= 0) return {};
    const std::unique_ptr<XImage, Free> image(
        XGetImage(display, root, left, top, unsigned(size.width), unsigned(size.height), AllPlanes, ZPixmap));
    if (!image) return {};
    ScreenPicture picture{size};
    for (int row = 0; row < size.height; ++row)
        for (int column = 0; column < size.width; ++column) {
            const unsigned long pixel = XGetPixel(image.get(), column, row);
            picture.pixels.push_back(Channel(pixel, image->red_mask) << 16 | Channel(pixel, image->green_mask) << 8 |
                                     Channel(pixel, image->blue_mask));
        }
    return picture;
}

} // namespace

ScreenPicture CopyWindowOfProcess(int process) {
    const std::unique_ptr<Display, Free> display(detail::OpenConnection());
    if (!display) return {};
    // Windows may close during the search. By default, Xlib would then end the program.
    const auto handler = XSetErrorHandler([](Display *, XErrorEvent *) { return 0; });
    ScreenPicture picture = Copy(display.get(), process);
    XSync(display.get(), False);
    XSetErrorHandler(handler);
    return picture;
}

} // namespace platform
