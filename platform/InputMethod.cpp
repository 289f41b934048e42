#include "platform/Input.h"
#include "platform/WindowTable.h"

#include <SDL.h>
#include <SDL_syswm.h>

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

} // namespace

// Whether text events are enabled decides two things in SDL: that it asks the input method about a key, and that it
// tells what the key types. Only the second is wanted while the input method is off. SDL first passes on X's own event,
// then asks, then tells of the key and last of its text.
int detail::KeepKeysFromInputMethod(void *, SDL_Event *event) {
    if (IsOn()) return true;
    switch (event->type) {
    case SDL_SYSWMEVENT: {
        // What several keys have composed comes as one without a code, of which SDL tells nothing but the text.
        const XEvent &native = event->syswm.msg->msg.x11.event;
        const bool isKey = (native.type == KeyPress || native.type == KeyRelease) && native.xkey.keycode;
        SDL_EventState(SDL_TEXTINPUT, isKey ? SDL_DISABLE : SDL_ENABLE);
        return false;
    }
    case SDL_KEYDOWN:
        SDL_EventState(SDL_TEXTINPUT, SDL_ENABLE);
        return true;
    case SDL_TEXTINPUT:
        event->type = kPlainText; // disabling text events also drops those that wait
        return true;
    default:
        return true;
    }
}

void EnableInputMethod(bool on) {
    s_isWanted = on;
    Switch();
}

void detail::BorrowInputMethod(bool borrow) {
    if (std::exchange(s_isBorrowed, borrow) != borrow) Switch();
}

} // namespace platform
