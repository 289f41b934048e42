#include "platform/WindowFrame.h"

#include "platform/WindowTable.h"

#include <SDL.h>
#include <SDL_syswm.h>

#include <algorithm>
#include <map>
#include <utility>

namespace platform {

static std::map<WindowHandle, Rect> s_fixed; // with the extents that each has last heard of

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
    const Rect extents = GetFrameExtents(window);
    const Point corner{frame.left + extents.left, frame.top + extents.top};
    const Size size{std::max(frame.right - extents.right - corner.x, 1),
                    std::max(frame.bottom - extents.bottom - corner.y, 1)};
    if (size != GetClientSize(window)) ResizeWindow(window, size);
    MoveWindow(window, corner);
}

// In the hints that window managers have in common: flags, functions, decorations, and two that do not matter here.
static void AllowOnlyMovingAndClosing(SDL_Window *window) {
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    if (!SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_X11) return;
    constexpr long kNamesBoth = 1 | 2, kMoveAndClose = 4 | 32, kBorderTitleAndMenu = 2 | 8 | 16;
    const long hints[5] = {kNamesBoth, kMoveAndClose, kBorderTitleAndMenu};
    Display *display = info.info.x11.display;
    const Atom name = XInternAtom(display, "_MOTIF_WM_HINTS", False);
    XChangeProperty(display, info.info.x11.window, name, name, 32, PropModeReplace,
                    reinterpret_cast<const unsigned char *>(hints), std::size(hints));
    XFlush(display);
}

void FixFrame(WindowHandle window) {
    auto *record = detail::FindWindow(window);
    if (!record || !s_fixed.emplace(window, GetFrameExtents(window)).second) return;
    record->style &= ~(style::SizingFrame | style::MinimizeBox | style::MaximizeBox);
    SDL_SetWindowResizable(record->sdl, SDL_FALSE);
    AllowOnlyMovingAndClosing(record->sdl);
}

void detail::NoteFrameChanges() {
    std::erase_if(s_fixed, [](const auto &entry) { return !IsWindow(entry.first); });
    for (auto &[window, told] : s_fixed)
        if (const Rect now = GetFrameExtents(window); now != std::exchange(told, now))
            PostMessage(window, message::FrameChanged);
}

} // namespace platform
