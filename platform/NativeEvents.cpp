#include "platform/WindowTable.h"

#include <SDL.h>
#include <SDL_syswm.h>

#include <array>
#include <bitset>
#include <sys/socket.h>
#include <utility>

// Corrects SDL's keyboard and mouse events with what X reports and SDL does not pass on.

namespace platform::detail {

namespace {

// The X event that SDL is handling. SDL makes its next events from it.
XEvent s_native{};
bool s_hasMoved = false; // a window has moved, perhaps under the mouse

std::array<SDL_Scancode, 256> s_scancodes{}; // by X key code, for keys that have been pressed
// Keys that SDL reported as released only because a window of the program lost the keyboard focus.
std::bitset<SDL_NUM_SCANCODES> s_releasedByFocusLoss;
// Keys that RestoreHeldKeys has reported as pressed again. SDL does not know, so it will not report their release.
std::bitset<SDL_NUM_SCANCODES> s_restoredKeys;

void TrackKey(SDL_KeyboardEvent &event) {
    const SDL_Scancode scancode = event.keysym.scancode;
    const int type = std::exchange(s_native.type, 0);
    SDL_Scancode &native = s_scancodes[s_native.xkey.keycode & 0xFF];
    if (event.type == SDL_KEYDOWN && type == KeyPress) native = scancode;
    const bool isReleased = type == KeyRelease && native == scancode;
    // If a key was already held in the program's window, it is not pressed in a dialog, but only repeats there.
    if (isReleased || FindWindowById(event.windowID))
        s_releasedByFocusLoss[scancode] = event.type == SDL_KEYUP && !isReleased;
    else if (s_releasedByFocusLoss[scancode])
        event.repeat = 1;
    s_restoredKeys[scancode] = false;
}

void PushKey(uint32_t type, SDL_Scancode scancode, uint32_t window) {
    SDL_Event event{.key = {.type = type,
                            .windowID = window,
                            .keysym = {.scancode = scancode,
                                       .sym = SDL_GetKeyFromScancode(scancode),
                                       .mod = uint16_t(SDL_GetModState())}}};
    SDL_PushEvent(&event);
}

void TrackNativeEvent(const XEvent &native) {
    RecoverMissedKeyRelease();
    s_native = native;
    if (native.type == ConfigureNotify) s_hasMoved = true;
    // Another program has destroyed the window. SDL might wait for it forever, so end as if the display was lost.
    if (native.type == DestroyNotify && IsNativeWindow(native.xdestroywindow.window))
        shutdown(ConnectionNumber(native.xany.display), SHUT_RDWR);
    if (native.type != KeyRelease) return;
    const SDL_Scancode scancode = s_scancodes[native.xkey.keycode & 0xFF];
    s_releasedByFocusLoss[scancode] = false;
    if (s_restoredKeys[scancode]) PushKey(SDL_KEYUP, scancode, SDL_GetWindowID(SDL_GetKeyboardFocus()));
}

void ReleaseRestoredKeys(uint32_t window) {
    for (size_t scancode = 0; scancode < s_restoredKeys.size(); ++scancode)
        if (s_restoredKeys[scancode]) PushKey(SDL_KEYUP, SDL_Scancode(scancode), window);
}

// SDL reports the position of the mouse's last movement, but the window may have moved since then. So use X's position.
void CorrectMousePosition(int &x, int &y) {
    const int type = std::exchange(s_native.type, 0);
    if ((type != ButtonPress && type != ButtonRelease) || SDL_GetRelativeMouseMode()) return;
    x = s_native.xbutton.x;
    y = s_native.xbutton.y;
}

} // namespace

int FilterEvent(void *, SDL_Event *event) {
    switch (event->type) {
    case SDL_SYSWMEVENT:
        TrackNativeEvent(event->syswm.msg->msg.x11.event);
        break;
    case SDL_KEYDOWN:
    case SDL_KEYUP:
        TrackKey(event->key);
        break;
    case SDL_WINDOWEVENT:
        if (event->window.event == SDL_WINDOWEVENT_FOCUS_LOST) ReleaseRestoredKeys(event->window.windowID);
        break;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
        if (event->button.which != SDL_TOUCH_MOUSEID) CorrectMousePosition(event->button.x, event->button.y);
        break;
    case SDL_MOUSEWHEEL:
        CorrectMousePosition(event->wheel.mouseX, event->wheel.mouseY);
        break;
    }
    BypassInputMethod(*event);
    return event->type != SDL_SYSWMEVENT;
}

Point ReadMouse(const WindowRecord &record) {
    Point at;
    SDL_GetMouseState(&at.x, &at.y);
    const NativeWindow native = GetNativeWindow(record);
    if (!native.window || SDL_GetRelativeMouseMode()) return at;
    Window ignored;
    Point onScreen;
    unsigned held;
    XQueryPointer(native.display, native.window, &ignored, &ignored, &onScreen.x, &onScreen.y, &at.x, &at.y, &held);
    return at;
}

void RecoverMissedKeyRelease() {
    const bool isRelease = std::exchange(s_native.type, 0) == KeyRelease;
    if (!isRelease || !SDL_GetKeyboardState(nullptr)[s_scancodes[s_native.xkey.keycode & 0xFF]]) return;
    XEvent look{.xkeymap = {.type = KeymapNotify, .display = s_native.xkey.display}};
    XPutBackEvent(s_native.xkey.display, &look);
}

bool TakeWindowMove() { return std::exchange(s_hasMoved, false); }

void RestoreHeldKeys() {
    const uint32_t focus = SDL_GetWindowID(SDL_GetKeyboardFocus());
    const WindowRecord *record = FindWindowById(focus);
    const NativeWindow native = record ? GetNativeWindow(*record) : NativeWindow{};
    if (!native.window) return;
    char held[32] = {}; // a bit for each of X's key codes
    XQueryKeymap(native.display, held);
    const auto takenAway = std::exchange(s_releasedByFocusLoss, {});
    for (size_t code = 0; code < s_scancodes.size(); ++code) {
        const SDL_Scancode scancode = s_scancodes[code];
        const bool isHeld = held[code / 8] >> code % 8 & 1;
        if (!isHeld || !takenAway[scancode] || SDL_GetKeyboardState(nullptr)[scancode]) continue;
        PushKey(SDL_KEYDOWN, scancode, focus);
        s_restoredKeys[scancode] = true;
    }
}

} // namespace platform::detail
