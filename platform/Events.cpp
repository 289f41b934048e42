#include "platform/Input.h"
#include "platform/KeyMap.h"
#include "platform/Keyboard.h"
#include "platform/WindowFrame.h"
#include "platform/WindowTable.h"
#include "platform/dialog/Dialog.h"

#include <SDL.h>
#include <iconv.h>

#include <array>
#include <cmath>
#include <cstring>
#include <utility>

namespace platform::detail {

namespace {

// Pressed mouse buttons (SDL_BUTTON masks) as of the event being handled. SDL's own state already includes the events
// that are still waiting.
uint32_t s_buttons = 0;

uintptr_t HeldBits() {
    uintptr_t held = 0;
    if (s_buttons & SDL_BUTTON_LMASK) held |= heldbits::Left;
    if (s_buttons & SDL_BUTTON_RMASK) held |= heldbits::Right;
    if (s_buttons & SDL_BUTTON_MMASK) held |= heldbits::Middle;
    const Keyboard keyboard = GetNewestKeyboard();
    if (keyboard.IsHeld(key::Shift)) held |= heldbits::Shift;
    if (keyboard.IsHeld(key::Control)) held |= heldbits::Control;
    return held;
}

// --- keyboard

// The virtual key that each held key was pressed as, by scan code. Its release reports the same one, even if the layout
// or Num Lock has changed in between.
std::array<int, SDL_NUM_SCANCODES> s_pressedAs{};
bool s_repeats = false; // whether the last key press was a repetition; the text that it types comes next

// Posts KeyDown or KeyUp, or their Sys variants with Alt or for F10, and Char if the key types a control character.
void PostKey(const SDL_KeyboardEvent &event, WindowHandle window) {
    const bool pressed = event.type == SDL_KEYDOWN;
    int &pressedAs = s_pressedAs[event.keysym.scancode];
    const bool wasDown = pressedAs != 0;
    s_repeats = pressed && event.repeat;
    const int virtualKey = wasDown ? pressedAs : VirtualKeyOf(event.keysym);
    if (!virtualKey || (!pressed && !wasDown)) return;
    pressedAs = pressed ? virtualKey : 0;
    const uint32_t modifiers = event.keysym.mod;
    SetNewestLocks(modifiers);
    bool alt = (modifiers & KMOD_ALT || virtualKey == key::Alt) && !(modifiers & KMOD_CTRL);
    intptr_t bits = 1 | GetKeyVariantBits(event.keysym); // the repeat count
    if (alt) bits |= keybits::AltHeld;
    if (wasDown) bits |= keybits::WasDown;
    if (!pressed) bits |= keybits::Released;
    uint32_t id = pressed ? message::KeyDown : message::KeyUp;
    if (alt || virtualKey == key::F1 + 9) id += message::SysKeyDown - message::KeyDown;
    PostMessage(window, id, static_cast<uintptr_t>(virtualKey), bits);

    int character = pressed && !alt ? ControlCharacterOf(virtualKey, modifiers) : 0;
    if (character) PostMessage(window, message::Char, static_cast<uintptr_t>(character), bits);
}

void PostText(WindowHandle window, const char *utf8) {
    const Keyboard keyboard = GetNewestKeyboard();
    if (keyboard.IsHeld(key::LeftAlt) && !keyboard.IsHeld(key::Control)) return; // a shortcut, no text
    static iconv_t toUtf16 = iconv_open("UTF-16LE", "UTF-8");
    std::array<char16_t, SDL_TEXTINPUTEVENT_TEXT_SIZE> units;
    char *from = const_cast<char *>(utf8); // iconv's old signature; it only reads
    char *to = reinterpret_cast<char *>(units.data());
    size_t length = std::strlen(utf8), room = sizeof units;
    iconv(toUtf16, &from, &length, &to, &room);
    const intptr_t bits = std::exchange(s_repeats, false) ? keybits::WasDown : 0;
    for (size_t i = 0; i < units.size() - room / sizeof(char16_t); ++i)
        PostMessage(window, message::UniChar, units[i], bits);
}

// --- mouse

uint32_t s_pressed = 0; // buttons of the mouse itself, without touches, which are the left button, too
// Buttons that were released while the window was away, for example minimized. X does not report that, so SDL believes
// that they are still pressed, and does not report their next press.
uint32_t s_missedReleases = 0;

void PostButton(int button, bool down, WindowHandle window, Point at) {
    const uint32_t mask = SDL_BUTTON(button);
    s_buttons = down ? s_buttons | mask : s_buttons & ~mask;
    uint32_t pressed = 0;
    switch (button) {
    case SDL_BUTTON_LEFT:
        pressed = message::LeftButtonDown;
        break;
    case SDL_BUTTON_RIGHT:
        pressed = message::RightButtonDown;
        break;
    case SDL_BUTTON_MIDDLE:
        pressed = message::MiddleButtonDown;
        break;
    default:
        return;
    }
    PostMessage(window, down ? pressed : pressed + 1, HeldBits(), PackWords(at.x, at.y));
}

// Call when the window has the keyboard focus again. Posts the release of buttons that were released meanwhile.
void PostMissedButtonReleases(const WindowRecord &record) {
    if (!s_pressed) return;
    const uint32_t held = SDL_GetGlobalMouseState(nullptr, nullptr);
    SDL_PumpEvents(); // a release that is still on its way will be reported normally
    const uint32_t released = s_pressed & SDL_GetMouseState(nullptr, nullptr) & ~held;
    if (!released) return;
    s_pressed &= ~released;
    s_missedReleases |= released;
    for (int button = SDL_BUTTON_LEFT; button <= SDL_BUTTON_RIGHT; ++button)
        if (released & SDL_BUTTON(button)) PostButton(button, false, record.handle, ReadMouse(record));
}

// Posts presses that SDL has not reported (see s_missedReleases) as soon as another event reveals them.
void PostMissedButtonPresses(uint32_t held, WindowHandle window, Point at) {
    const uint32_t missed = std::exchange(s_missedReleases, s_missedReleases & ~held) & held;
    s_pressed |= missed;
    for (int button = SDL_BUTTON_LEFT; button <= SDL_BUTTON_RIGHT; ++button)
        if (missed & SDL_BUTTON(button)) PostButton(button, true, window, at);
}

void PostButton(const SDL_MouseButtonEvent &event, WindowHandle window) {
    const bool down = event.type == SDL_MOUSEBUTTONDOWN;
    const uint32_t mask = SDL_BUTTON(event.button);
    const Point at{event.x, event.y};
    if (event.which != SDL_TOUCH_MOUSEID) {
        if (!down) PostMissedButtonPresses(mask, window, at);
        s_pressed = down ? s_pressed | mask : s_pressed & ~mask;
    }
    PostButton(event.button, down, window, at);
}

// Posts the mouse's position in its window, which also changes if the window moves and the mouse does not.
void PostMousePosition() {
    const WindowRecord *record = FindWindowById(SDL_GetWindowID(SDL_GetMouseFocus()));
    if (!record) return;
    const Point at = ReadMouse(*record);
    PostMessage(record->handle, message::MouseMove, HeldBits(), PackWords(at.x, at.y));
}

void PostWheel(const SDL_MouseWheelEvent &event, const WindowRecord &record) {
    int delta = static_cast<int>(std::lround(event.preciseY * 120));
    if (!delta) return;
    Point origin = ReadPosition(record);
    PostMessage(record.handle, message::MouseWheel, HeldBits() | static_cast<uintptr_t>(PackWords(0, delta)),
                PackWords(origin.x + event.mouseX, origin.y + event.mouseY));
}

// --- window

SizeKind KindNow(const WindowRecord &record) {
    uint32_t flags = SDL_GetWindowFlags(record.sdl);
    if (flags & SDL_WINDOW_MINIMIZED) return SizeKind::Minimized;
    return flags & SDL_WINDOW_MAXIMIZED ? SizeKind::Maximized : SizeKind::Restored;
}

// Window Maker puts the corner of the frame where the client area should be. In that case, moves the window and returns
// true.
bool CorrectInitialPosition(WindowRecord &record) {
    if (std::exchange(record.placed, true)) return false;
    const Point position = ReadPosition(record), wanted = record.reportedPosition;
    const Rect frame = GetFrameExtents(record.handle);
    if (position == wanted || position != Point{wanted.x + frame.left, wanted.y + frame.top}) return false;
    SDL_SetWindowPosition(record.sdl, wanted.x, wanted.y);
    return true;
}

bool s_hasRegainedFocus = false; // a window has got the keyboard focus back

WindowHandle s_dragged = 0; // the window that the user is moving or resizing

bool IsMouseHeldAnywhere() { return SDL_GetGlobalMouseState(nullptr, nullptr) & SDL_BUTTON_LMASK; }

// Begins a drag if the position or size has changed without the program's doing: its own changes were reported when it
// made them.
void BeginDragIfMoved(const WindowRecord &record) {
    bool known = ReadPosition(record) == record.reportedPosition && GetClientSize(record.handle) == record.reportedSize;
    if (known || s_dragged) return;
    s_dragged = record.handle;
    PostMessage(s_dragged, message::EnterSizeMove);
}

void EndDragIfReleased() {
    if (!s_dragged || IsMouseHeldAnywhere()) return;
    PostMessage(s_dragged, message::ExitSizeMove);
    s_dragged = 0;
}

void PostMouseLeave(WindowRecord &record) {
    if (!record.trackLeave) return;
    record.trackLeave = false;
    PostMessage(record.handle, message::MouseLeave);
}

void PostWindowEvent(uint8_t event, WindowRecord &record) {
    if (!record.shown) return; // ShowFirstTime will report position and size
    KeepPosition(record);
    if (event == SDL_WINDOWEVENT_MOVED && CorrectInitialPosition(record)) return;
    if (event == SDL_WINDOWEVENT_MOVED || event == SDL_WINDOWEVENT_SIZE_CHANGED) BeginDragIfMoved(record);
    switch (event) {
    case SDL_WINDOWEVENT_MOVED:
        PostPosition(record);
        break;
    case SDL_WINDOWEVENT_SIZE_CHANGED:
    case SDL_WINDOWEVENT_MINIMIZED:
    case SDL_WINDOWEVENT_MAXIMIZED:
    case SDL_WINDOWEVENT_RESTORED:
        PostSize(record);
        PostPosition(record);
        break;
    case SDL_WINDOWEVENT_FOCUS_GAINED:
        PostMissedButtonReleases(record);
        s_hasRegainedFocus = true;
        PostMessage(record.handle, message::Activate, 1);
        break;
    case SDL_WINDOWEVENT_FOCUS_LOST:
        PostMessage(record.handle, message::Activate, 0);
        break;
    case SDL_WINDOWEVENT_ENTER:
        PostMessage(record.handle, message::SetCursor, 0, hitClient);
        break;
    case SDL_WINDOWEVENT_LEAVE:
        PostMouseLeave(record);
        break;
    case SDL_WINDOWEVENT_CLOSE:
        PostMessage(record.handle, message::Close);
        break;
    }
}

// Whether the event is input that began behind a message box, and is dropped. Keys and buttons that were pressed before
// the box opened must still be released, and those that are still held when it has closed count as pressed.
bool IsNewInput(const SDL_Event &event) {
    switch (event.type) {
    case SDL_TEXTINPUT:
    case SDL_MOUSEMOTION: // can also reveal new button presses
    case SDL_MOUSEWHEEL:
        return true;
    case SDL_KEYDOWN:
        return !SDL_GetKeyboardState(nullptr)[event.key.keysym.scancode];
    case SDL_KEYUP:
        return !s_pressedAs[event.key.keysym.scancode];
    case SDL_MOUSEBUTTONDOWN:
        return !(SDL_GetMouseState(nullptr, nullptr) & SDL_BUTTON(event.button.button));
    case SDL_MOUSEBUTTONUP:
        return !(s_buttons & SDL_BUTTON(event.button.button));
    case SDL_WINDOWEVENT:
        return event.window.event == SDL_WINDOWEVENT_CLOSE;
    default:
        return false;
    }
}

void PostEvent(const SDL_Event &event, bool isBehindBox) {
    if (event.type == SDL_QUIT) return PostQuitMessage(0);
    if (isBehindBox && IsNewInput(event)) {
        if (event.type == SDL_MOUSEBUTTONUP) s_missedReleases &= ~SDL_BUTTON(event.button.button); // SDL is right again
        return;
    }
    if (dialog::Dialog::HandleSdlEvent(event)) return;
    WindowRecord *record = FindWindowById(event.window.windowID); // at the same offset in all types below
    if (!record) {
        // Post the release of a key even if its window is gone, or the key would still count as held.
        if (event.type == SDL_KEYUP) PostKey(event.key, 0);
        return;
    }
    switch (event.type) {
    case SDL_WINDOWEVENT:
        PostWindowEvent(event.window.event, *record);
        break;
    case SDL_KEYDOWN:
    case SDL_KEYUP:
        PostKey(event.key, record->handle);
        break;
    case SDL_TEXTINPUT:
        PostText(record->handle, event.text.text);
        break;
    case SDL_TEXTEDITING:
        UpdateComposition(event.edit);
        break;
    case SDL_MOUSEMOTION:
        if (s_missedReleases)
            PostMissedButtonPresses(SDL_GetGlobalMouseState(nullptr, nullptr), record->handle,
                                    {event.motion.x, event.motion.y});
        s_buttons = event.motion.state & ~s_missedReleases;
        PostMessage(record->handle, message::MouseMove, HeldBits(), PackWords(event.motion.x, event.motion.y));
        break;
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
        PostButton(event.button, record->handle);
        break;
    case SDL_MOUSEWHEEL:
        PostWheel(event.wheel, *record);
        break;
    }
}

} // namespace

void PostPosition(WindowRecord &record) {
    Point position = ReadPosition(record);
    if (!record.shown || position == record.reportedPosition) return;
    record.reportedPosition = position;
    PostMessage(record.handle, message::Move, 0, PackWords(position.x, position.y));
}

void PostSize(WindowRecord &record) {
    SizeKind kind = KindNow(record);
    Size size = kind == SizeKind::Minimized ? Size{} : GetClientSize(record.handle);
    record.drawable->store(size);
    if (!record.shown) return; // ShowFirstTime will report it
    if (size == record.reportedSize && kind == record.reportedKind) return;
    record.reportedSize = size;
    record.reportedKind = kind;
    PostMessage(record.handle, message::Size, static_cast<uintptr_t>(kind), PackWords(size.width, size.height));
}

void PumpEvents(bool isBehindBox) {
    if (!SDL_WasInit(SDL_INIT_VIDEO)) return;
    RecoverMissedKeyRelease();
    SDL_PumpEvents();
    PushPlainText();
    SDL_Event event;
    while (SDL_PeepEvents(&event, 1, SDL_GETEVENT, SDL_FIRSTEVENT, SDL_LASTEVENT) > 0) {
        if (event.type == kPlainText) event.type = SDL_TEXTINPUT;
        PostEvent(event, isBehindBox);
    }
    if (!IsDisplayLost()) {
        if (std::exchange(s_hasRegainedFocus, false) || isBehindBox) RestoreHeldKeys();
        if (TakeWindowMove() || isBehindBox) PostMousePosition();
    }
    SetNewestLocks(SDL_GetModState()); // lock keys also change while another program has the keyboard
    EndDragIfReleased();
    PostFrameChanges();
    CorrectRefusedSizes();
    dialog::Dialog::UpdateAll();
    AnimateCursor();
}

} // namespace platform::detail
