#include "platform/WindowTable.h"

#include <SDL.h>
#include <SDL_syswm.h>

namespace platform::detail {

NativeWindow GetNativeWindow(const WindowRecord &record) {
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    if (!SDL_GetWindowWMInfo(record.sdl, &info) || info.subsystem != SDL_SYSWM_X11) return {};
    XWindowAttributes attributes;
    if (!XGetWindowAttributes(info.info.x11.display, info.info.x11.window, &attributes))
        return {.display = info.info.x11.display}; // the display is gone
    return {info.info.x11.display, info.info.x11.window, static_cast<int>(XVisualIDFromVisual(attributes.visual))};
}

} // namespace platform::detail
