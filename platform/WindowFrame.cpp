#include "platform/WindowFrame.h"

#include "platform/WindowTable.h"

#include <SDL.h>
#include <SDL_syswm.h>
#include <X11/Xatom.h>
#include <X11/Xutil.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cmath>
#include <cstdlib>
#include <map>
#include <string>
#include <utility>

namespace platform {

static std::map<WindowHandle, Rect> s_watched; // see WatchFrame. The extents last reported to each window

using Clock = std::chrono::steady_clock;
constexpr std::chrono::seconds kTimeout{1}; // how long a busy window manager may take to resize a window
// Windows that do not have the requested size yet, and when that counts as refused.
static std::map<WindowHandle, Clock::time_point> s_refusals;

Rect GetFrameExtents(WindowHandle window) {
    Rect extents;
    if (const auto *record = detail::FindWindow(window))
        SDL_GetWindowBordersSize(record->sdl, &extents.top, &extents.left, &extents.bottom, &extents.right);
    return extents;
}

Rect GetFrameRect(WindowHandle window) {
    const Rect client = GetClientRect(window), extents = GetFrameExtents(window);
    return {client.left - extents.left, client.top - extents.top, client.right + extents.right,
            client.bottom + extents.bottom};
}

void SetFrameRect(WindowHandle window, const Rect &frame) {
    auto *record = detail::FindWindow(window);
    if (!record) return;
    // SDL learns the frame of a new window from an event that may still be waiting. Without the frame, the client area
    // would get the frame's position. Openbox ignores requests that would correct this, and SDL waits 100 ms for each.
    if (!record->framed) {
        SDL_PumpEvents();
        detail::KeepPosition(*record);
    }
    const Rect extents = GetFrameExtents(window);
    const Point corner{frame.left + extents.left, frame.top + extents.top};
    const Size size{std::max(frame.right - extents.right - corner.x, 1),
                    std::max(frame.bottom - extents.bottom - corner.y, 1)};
    if (size != GetClientSize(window)) ResizeWindow(window, size);
    MoveWindow(window, corner);
}

// Calls `action` with X11's display and window. Does nothing without a display.
template <class Action>
static void WithX11Window(SDL_Window *window, const Action &action) {
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    if (!SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_X11) return;
    action(info.info.x11.display, info.info.x11.window);
    XFlush(info.info.x11.display);
}

// Uses the Motif hints, which window managers have in common: flags, functions, decorations, and two fields that do not
// matter here.
static void DisableResizing(Display *display, Window window) {
    constexpr long kNamesBoth = 1 | 2, kMoveAndClose = 4 | 32, kBorderTitleAndMenu = 2 | 8 | 16;
    const long hints[5] = {kNamesBoth, kMoveAndClose, kBorderTitleAndMenu};
    const Atom name = XInternAtom(display, "_MOTIF_WM_HINTS", False);
    XChangeProperty(display, window, name, name, 32, PropModeReplace, reinterpret_cast<const unsigned char *>(hints),
                    std::size(hints));
}

void WatchFrame(WindowHandle window) { s_watched.emplace(window, GetFrameExtents(window)); }

void FixFrame(WindowHandle window) {
    auto *record = detail::FindWindow(window);
    if (!record) return;
    record->style &= ~(style::SizingFrame | style::MinimizeBox | style::MaximizeBox);
    SDL_SetWindowResizable(record->sdl, SDL_FALSE);
    WithX11Window(record->sdl, DisableResizing);
}

static bool IsAscii(std::string_view text) {
    return std::ranges::all_of(text, [](char byte) { return uint8_t(byte) < 0x80; });
}

// SDL converts the title to the locale of the process, and keeps the old title if that lacks a character. So set it
// again as UTF-8.
void detail::SetTitle(SDL_Window *window, const std::string &title) {
    SDL_SetWindowTitle(window, title.c_str());
    WithX11Window(window, [&](Display *display, Window native) {
        const auto set = [&](Atom name, Atom type) {
            XChangeProperty(display, native, name, type, 8, PropModeReplace,
                            reinterpret_cast<const unsigned char *>(title.data()), int(title.size()));
        };
        const Atom utf8 = XInternAtom(display, "UTF8_STRING", False);
        set(XA_WM_NAME, IsAscii(title) ? XA_STRING : utf8); // old programs read only this property
        set(XInternAtom(display, "_NET_WM_NAME", False), utf8);
    });
}

// By default, SDL uses the name of the program file, which is the same for all games. Names with non-ASCII letters are
// skipped, because taskbars show them as garbage.
void detail::SetProgram(SDL_Window *window) {
    const char *name = SDL_GetHint(SDL_HINT_APP_NAME);
    if (!name || !*name || !IsAscii(name) || std::getenv("SDL_VIDEO_X11_WMCLASS")) return;
    WithX11Window(window, [&](Display *display, Window native) {
        XClassHint hint{program_invocation_short_name, const_cast<char *>(name)};
        XSetClassHint(display, native, &hint);
    });
}

// SDL's windows have no background. They would show what was behind them until the first frame, and again when they
// grow.
void detail::SetBlackBackground(SDL_Window *window) {
    WithX11Window(window, [](Display *display, Window native) {
        XSetWindowAttributes attributes{};
        attributes.bit_gravity = NorthWestGravity;
        XChangeWindowAttributes(display, native, CWBackPixel | CWBitGravity, &attributes);
    });
}

int detail::ReadDesktopScale(SDL_Window *window) {
    int scale = 1;
    WithX11Window(window, [&](Display *display, Window) {
        const char *dotsPerInch = XGetDefault(display, "Xft", "dpi");
        if (dotsPerInch) scale = std::clamp(int(std::lround(std::atof(dotsPerInch) / 96)), 1, 4);
    });
    return scale;
}

static void SetGravity(SDL_Window *window, int gravity) {
    WithX11Window(window, [&](Display *display, Window native) {
        XSizeHints hints{};
        long known = 0;
        if (!XGetWMNormalHints(display, native, &hints, &known)) return;
        hints.flags |= PWinGravity;
        hints.win_gravity = gravity;
        XSetWMNormalHints(display, native, &hints);
    });
}

void detail::ShowInPlace(SDL_Window *window) {
    SetGravity(window, StaticGravity);
    SDL_ShowWindow(window);
}

// SDL positions windows by their frame, so set the gravity for that. Openbox then interprets the last requested
// position by the new gravity, so request the position again.
void detail::KeepPosition(WindowRecord &record) {
    if (record.framed || GetFrameExtents(record.handle) == Rect{}) return;
    record.framed = true;
    SetGravity(record.sdl, NorthWestGravity);
    Point at;
    WithX11Window(record.sdl, [&](Display *display, Window native) {
        Window ignored;
        XTranslateCoordinates(display, native, DefaultRootWindow(display), 0, 0, &at.x, &at.y, &ignored);
    });
    if (at == record.reportedPosition) SDL_SetWindowPosition(record.sdl, at.x, at.y);
}

// A minimized window is not mapped. For such a window, SDL would either show it, or store the change only where no
// window manager looks for it. So ask the window manager directly.
void detail::RemoveWindowStates(SDL_Window *window, const char *first, const char *second) {
    WithX11Window(window, [&](Display *display, Window native) {
        XEvent event{.xclient = {.type = ClientMessage,
                                 .window = native,
                                 .message_type = XInternAtom(display, "_NET_WM_STATE", False),
                                 .format = 32}};
        constexpr long kRemove = 0, kFromApplication = 1;
        event.xclient.data.l[0] = kRemove;
        event.xclient.data.l[1] = long(XInternAtom(display, first, False));
        if (second) event.xclient.data.l[2] = long(XInternAtom(display, second, False));
        event.xclient.data.l[3] = kFromApplication;
        XSendEvent(display, DefaultRootWindow(display), False, SubstructureNotifyMask | SubstructureRedirectMask,
                   &event);
    });
}

// Reads the window's actual size. SDL only has the requested one.
static Size ReadGivenSize(const detail::WindowRecord &record) {
    Size given = GetClientSize(record.handle);
    WithX11Window(record.sdl, [&](Display *display, Window native) {
        XWindowAttributes attributes;
        if (XGetWindowAttributes(display, native, &attributes)) given = {attributes.width, attributes.height};
    });
    return given;
}

void detail::WatchSize(const WindowRecord &record) {
    if (ReadGivenSize(record) != GetClientSize(record.handle)) s_refusals[record.handle] = Clock::now() + kTimeout;
}

void detail::CorrectRefusedSizes() {
    std::erase_if(s_refusals, [](const auto &entry) {
        WindowRecord *record = FindWindow(entry.first);
        if (!record || IsDisplayLost()) return true;
        const Size given = ReadGivenSize(*record);
        if (given == GetClientSize(entry.first)) return true;
        if (Clock::now() < entry.second) return false;
        SDL_SetWindowSize(record->sdl, given.width, given.height);
        PostSize(*record);
        return true;
    });
}

void detail::PostFrameChanges() {
    std::erase_if(s_watched, [](const auto &entry) { return !IsWindow(entry.first); });
    for (auto &[window, reported] : s_watched)
        if (const Rect now = GetFrameExtents(window); now != std::exchange(reported, now))
            PostMessage(window, message::FrameChanged);
}

} // namespace platform
