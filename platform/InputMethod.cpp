#include "platform/Input.h"
#include "platform/WindowTable.h"

#include <SDL.h>
#include <SDL_syswm.h>
#include <X11/Xutil.h>
#include <xkbcommon/xkbcommon.h>

#include <algorithm>
#include <array>
#include <cctype>
#include <optional>
#include <string>
#include <utility>

namespace platform {

namespace {

bool s_isWanted = false; // on, it would keep letter keys from games played by whoever writes Chinese
std::optional<Rect> s_dialogsCaret, s_fieldsCaret; // a dialog's field takes the keyboard from the program's own
std::string s_composition;

const std::optional<Rect> &Caret() { return s_dialogsCaret ? s_dialogsCaret : s_fieldsCaret; }
bool IsOn() { return s_isWanted || Caret(); }

void Switch() {
    if (!detail::StartVideo()) return;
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
void detail::KeepKeysFromInputMethod(SDL_Event &event) {
    if (IsOn()) return;
    if (event.type == SDL_SYSWMEVENT) {
        TellPlainText();
        // What several keys have composed comes as one without a code, of which SDL tells nothing but the text.
        const XEvent &native = event.syswm.msg->msg.x11.event;
        const bool isKey = (native.type == KeyPress || native.type == KeyRelease) && native.xkey.keycode;
        if (isKey && native.type == KeyPress) s_plainText = ReadPlainText(native.xkey);
        SDL_EventState(SDL_TEXTINPUT, isKey ? SDL_DISABLE : SDL_ENABLE);
    }
    if (event.type == SDL_TEXTINPUT) event.type = kPlainText; // disabling text events also drops those that wait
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

// Each field is told of its own composition only.
static void MoveCaret(std::optional<Rect> &owners, const std::optional<Rect> &caret) {
    if (owners == caret) return;
    const bool wasOn = IsOn();
    if (owners.has_value() != caret.has_value()) s_composition.clear();
    owners = caret;
    if (IsOn() != wasOn) Switch();
    if (!Caret() || !detail::StartVideo()) return;
    const Rect &now = *Caret();
    const SDL_Rect place{now.left, now.top, 1, now.bottom - now.top}; // the list of words appears beside it
    SDL_SetTextInputRect(&place);
}

void SetTextCaret(const std::optional<Rect> &caret) { MoveCaret(s_fieldsCaret, caret); }
void detail::SetDialogsCaret(const std::optional<Rect> &caret) { MoveCaret(s_dialogsCaret, caret); }

std::string GetComposition() { return s_fieldsCaret && !s_dialogsCaret ? s_composition : ""; }

// A long one comes in pieces, each with the number of characters before it.
const std::string &detail::FollowComposition(const SDL_TextEditingEvent &event) {
    if (event.start <= 0) s_composition.clear();
    return s_composition += event.text;
}

} // namespace platform
