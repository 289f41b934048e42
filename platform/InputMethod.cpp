#include "platform/Input.h"
#include "platform/WindowTable.h"

#include <SDL.h>
#include <SDL_syswm.h>
#include <X11/Xutil.h>
#include <xkbcommon/xkbcommon.h>

#include <algorithm>
#include <array>
#include <cctype>
#include <utility>

namespace platform {

namespace {

bool s_isWanted = true, s_isBorrowed = false;

bool IsOn() { return s_isWanted || s_isBorrowed; }

void Switch() {
    if (!detail::StartVideo()) return;
    SDL_EventState(SDL_SYSWMEVENT, IsOn() ? SDL_DISABLE : SDL_ENABLE);
    IsOn() ? SDL_StartTextInput() : SDL_StopTextInput();
}

using PlainText = std::array<char, 8>; // UTF-8, ends with 0
PlainText s_plainText{};               // of the newest key, until SDL has told of the key itself

PlainText ReadPlainText(XKeyEvent key) {
    PlainText text{};
    char latin = 0;
    KeySym symbol = NoSymbol;
    const bool isControl = XLookupString(&key, &latin, 1, &symbol, nullptr) && std::iscntrl(uint8_t(latin));
    if (!isControl) xkb_keysym_to_utf8(static_cast<xkb_keysym_t>(symbol), text.data(), text.size());
    return text;
}

} // namespace

// SDL asks the input method about a key if text events are enabled when it has passed on X's own event, and tells of
// what the key types only if they still are. So they are off for every key, and its text is read from X's event.
int detail::KeepKeysFromInputMethod(void *, SDL_Event *event) {
    if (IsOn()) return true;
    if (event->type == SDL_SYSWMEVENT) {
        TellPlainText();
        // What several keys have composed comes as one without a code, of which SDL tells nothing but the text.
        const XEvent &native = event->syswm.msg->msg.x11.event;
        const bool isKey = (native.type == KeyPress || native.type == KeyRelease) && native.xkey.keycode;
        if (isKey && native.type == KeyPress) s_plainText = ReadPlainText(native.xkey);
        SDL_EventState(SDL_TEXTINPUT, isKey ? SDL_DISABLE : SDL_ENABLE);
        return false;
    }
    if (event->type == SDL_TEXTINPUT) event->type = kPlainText; // disabling text events also drops those that wait
    return true;
}

void detail::TellPlainText() {
    const PlainText text = std::exchange(s_plainText, {});
    SDL_Window *window = SDL_GetKeyboardFocus();
    if (!text[0] || !window) return;
    SDL_Event event{.text = {.type = kPlainText, .windowID = SDL_GetWindowID(window)}};
    std::copy(text.begin(), text.end(), event.text.text);
    SDL_PushEvent(&event);
}

void EnableInputMethod(bool on) {
    s_isWanted = on;
    Switch();
}

void detail::BorrowInputMethod(bool borrow) {
    if (std::exchange(s_isBorrowed, borrow) != borrow) Switch();
}

} // namespace platform
