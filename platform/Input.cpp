#include "platform/Input.h"

#include "platform/WindowTable.h"

#include <SDL.h>

#include <array>
#include <utility>

namespace platform {

namespace {

std::array<bool, 256> s_keysDown{};
uint32_t s_lockKeys = 0;
WindowHandle s_capture = 0;
bool s_wantsInputMethod = true, s_isInputMethodBorrowed = false;

struct Twins {
    int either, left, right;
};
constexpr Twins kTwins[] = {{key::Shift, key::LeftShift, key::RightShift},
                            {key::Control, key::LeftControl, key::RightControl},
                            {key::Alt, key::LeftAlt, key::RightAlt}};

bool IsRightTwin(int virtualKey, intptr_t bits) {
    return virtualKey == key::Shift ? (bits & (0xFF << 16)) == keybits::RightShift : (bits & keybits::Extended) != 0;
}

} // namespace

void detail::NoteKey(const Message &taken) {
    bool down = taken.id == message::KeyDown || taken.id == message::SysKeyDown;
    bool up = taken.id == message::KeyUp || taken.id == message::SysKeyUp;
    if ((!down && !up) || taken.wParam >= s_keysDown.size()) return;
    int virtualKey = static_cast<int>(taken.wParam);
    for (const Twins &twins : kTwins)
        if (twins.either == virtualKey) virtualKey = IsRightTwin(virtualKey, taken.lParam) ? twins.right : twins.left;
    s_keysDown[static_cast<size_t>(virtualKey)] = down;
}

void detail::NoteLockKeys(uint32_t keys) { s_lockKeys = keys; }

bool IsKeyDown(int virtualKey) {
    for (const Twins &twins : kTwins)
        if (twins.either == virtualKey) return IsKeyDown(twins.left) || IsKeyDown(twins.right);
    auto index = static_cast<size_t>(virtualKey);
    return index < s_keysDown.size() && s_keysDown[index];
}

bool IsKeyOn(int virtualKey) {
    switch (virtualKey) {
    case key::NumLock:
        return s_lockKeys & KMOD_NUM;
    case key::CapsLock:
        return s_lockKeys & KMOD_CAPS;
    case key::ScrollLock:
        return s_lockKeys & KMOD_SCROLL;
    default:
        return false;
    }
}

Point GetCursorPosition() {
    Point position;
    if (detail::StartVideo()) SDL_GetGlobalMouseState(&position.x, &position.y);
    return position;
}

Point ScreenToClient(WindowHandle window, Point point) {
    const auto *record = detail::FindWindow(window);
    if (!record) return point;
    Point origin = detail::ReadPosition(*record);
    return {point.x - origin.x, point.y - origin.y};
}

void SetCapture(WindowHandle window) {
    if (!IsWindow(window)) return;
    s_capture = window;
    SDL_CaptureMouse(SDL_TRUE);
}

void ReleaseCapture() {
    if (s_capture) SDL_CaptureMouse(SDL_FALSE);
    s_capture = 0;
}

WindowHandle GetCapture() { return s_capture; }

void TrackMouseLeave(WindowHandle window) {
    if (auto *record = detail::FindWindow(window)) record->trackLeave = true;
}

static void SwitchInputMethod() {
    if (!detail::StartVideo()) return;
    if (s_wantsInputMethod || s_isInputMethodBorrowed) {
        SDL_StartTextInput();
    } else {
        SDL_StopTextInput();
        SDL_EventState(SDL_TEXTINPUT, SDL_ENABLE); // plain characters go on
    }
}

void EnableInputMethod(bool on) {
    s_wantsInputMethod = on;
    SwitchInputMethod();
}

void detail::BorrowInputMethod(bool borrow) {
    if (std::exchange(s_isInputMethodBorrowed, borrow) != borrow) SwitchInputMethod();
}

} // namespace platform
