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

bool s_isWanted = false; // off by default, because it takes letter keys away from games of users who write Chinese
std::optional<Rect> s_dialogsCaret, s_fieldsCaret; // a dialog's text field has priority over the program's own
std::string s_composition;

const std::optional<Rect> &Caret() { return s_dialogsCaret ? s_dialogsCaret : s_fieldsCaret; }
bool IsOn() { return s_isWanted || Caret(); }

void Switch() {
    if (!detail::StartVideo()) return;
    IsOn() ? SDL_StartTextInput() : SDL_StopTextInput();
}

using PlainText = std::array<char, 8>; // UTF-8, ends with 0
PlainText s_plainText{};               // text of the last key, until SDL has reported that key

PlainText ReadPlainText(XKeyEvent key) {
    PlainText text{};
    char latin = 0;
    KeySym symbol = NoSymbol;
    const bool isControl = XLookupString(&key, &latin, 1, &symbol, nullptr) && std::iscntrl(uint8_t(latin));
    if (!isControl) xkb_keysym_to_utf8(static_cast<xkb_keysym_t>(symbol), text.data(), text.size());
    return text;
}

} // namespace

// After it has passed on X's event for a key, SDL asks the input method about the key if text events are enabled, and
// reports what it types if they are still enabled then. So disable them for every key, and read its text from X's
// event.
void detail::BypassInputMethod(SDL_Event &event) {
    if (IsOn()) return;
    if (event.type == SDL_SYSWMEVENT) {
        PushPlainText();
        // Text composed from several keys arrives as a key without a code. For that, SDL reports only the text.
        const XEvent &native = event.syswm.msg->msg.x11.event;
        const bool isKey = (native.type == KeyPress || native.type == KeyRelease) && native.xkey.keycode;
        if (isKey && native.type == KeyPress) s_plainText = ReadPlainText(native.xkey);
        SDL_EventState(SDL_TEXTINPUT, isKey ? SDL_DISABLE : SDL_ENABLE);
    }
    if (event.type == SDL_TEXTINPUT) event.type = kPlainText; // disabling text events also drops waiting ones
}

void detail::PushPlainText() {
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

// Moves one of the two carets. If its field opens or closes, clears the composition, which belongs to the former field.
static void MoveCaret(std::optional<Rect> &owners, const std::optional<Rect> &caret) {
    if (owners == caret) return;
    const bool wasOn = IsOn();
    if (owners.has_value() != caret.has_value()) s_composition.clear();
    owners = caret;
    if (IsOn() != wasOn) Switch();
    if (!Caret() || !detail::StartVideo()) return;
    const Rect &now = *Caret();
    const SDL_Rect rect{now.left, now.top, 1, now.bottom - now.top}; // the list of words appears beside it
    SDL_SetTextInputRect(&rect);
}

void SetTextCaret(const std::optional<Rect> &caret) { MoveCaret(s_fieldsCaret, caret); }
void detail::SetDialogCaret(const std::optional<Rect> &caret) { MoveCaret(s_dialogsCaret, caret); }

std::string GetComposition() { return s_fieldsCaret && !s_dialogsCaret ? s_composition : ""; }

// A long composition arrives in pieces. Each has the number of characters before it.
const std::string &detail::UpdateComposition(const SDL_TextEditingEvent &event) {
    if (event.start <= 0) s_composition.clear();
    return s_composition += event.text;
}

} // namespace platform
