#include "platform/KeyMap.h"

#include "platform/Input.h"

#include <SDL.h>

#include <string_view>

namespace platform::detail {

namespace {

struct KeyEntry {
    SDL_Scancode scancode;
    int virtualKey;
    bool extended = false;
};

// Keys that mean the same on every layout.
constexpr KeyEntry kFixedKeys[] = {
    {SDL_SCANCODE_RETURN, key::Enter},
    {SDL_SCANCODE_ESCAPE, key::Escape},
    {SDL_SCANCODE_BACKSPACE, key::Backspace},
    {SDL_SCANCODE_TAB, key::Tab},
    {SDL_SCANCODE_SPACE, key::Space},
    {SDL_SCANCODE_CAPSLOCK, key::CapsLock},
    {SDL_SCANCODE_PRINTSCREEN, key::PrintScreen, true},
    {SDL_SCANCODE_SCROLLLOCK, key::ScrollLock},
    {SDL_SCANCODE_PAUSE, key::Pause},
    {SDL_SCANCODE_INSERT, key::Insert, true},
    {SDL_SCANCODE_HOME, key::Home, true},
    {SDL_SCANCODE_PAGEUP, key::PageUp, true},
    {SDL_SCANCODE_DELETE, key::Delete, true},
    {SDL_SCANCODE_END, key::End, true},
    {SDL_SCANCODE_PAGEDOWN, key::PageDown, true},
    {SDL_SCANCODE_RIGHT, key::Right, true},
    {SDL_SCANCODE_LEFT, key::Left, true},
    {SDL_SCANCODE_DOWN, key::Down, true},
    {SDL_SCANCODE_UP, key::Up, true},
    {SDL_SCANCODE_NUMLOCKCLEAR, key::NumLock, true},
    {SDL_SCANCODE_KP_DIVIDE, key::PadDivide, true},
    {SDL_SCANCODE_KP_MULTIPLY, key::PadMultiply},
    {SDL_SCANCODE_KP_MINUS, key::PadSubtract},
    {SDL_SCANCODE_KP_PLUS, key::PadAdd},
    {SDL_SCANCODE_KP_ENTER, key::Enter, true},
    {SDL_SCANCODE_NONUSBACKSLASH, key::Less},
    {SDL_SCANCODE_APPLICATION, key::Menu, true},
    {SDL_SCANCODE_HELP, key::Help},
    {SDL_SCANCODE_CANCEL, key::Cancel},
    {SDL_SCANCODE_CLEAR, key::Clear},
    {SDL_SCANCODE_SLEEP, key::Sleep},
    {SDL_SCANCODE_LCTRL, key::Control},
    {SDL_SCANCODE_RCTRL, key::Control, true},
    {SDL_SCANCODE_LSHIFT, key::Shift},
    {SDL_SCANCODE_RSHIFT, key::Shift},
    {SDL_SCANCODE_LALT, key::Alt},
    {SDL_SCANCODE_RALT, key::Alt, true},
    {SDL_SCANCODE_LGUI, key::LeftSystem, true},
    {SDL_SCANCODE_RGUI, key::RightSystem, true},
};

const KeyEntry *FindFixedKey(SDL_Scancode scancode) {
    for (const KeyEntry &entry : kFixedKeys)
        if (entry.scancode == scancode) return &entry;
    return nullptr;
}

// Meaning of the number pad's keys 1 to 9, 0 and the decimal point while Num Lock is off.
constexpr int kPadMoves[] = {key::End,  key::Down, key::PageDown, key::Left,   key::Clear, key::Right,
                             key::Home, key::Up,   key::PageUp,   key::Insert, key::Delete};

int PadKey(const SDL_Keysym &pressed) {
    int index = pressed.scancode - SDL_SCANCODE_KP_1;
    if (!(pressed.mod & KMOD_NUM)) return kPadMoves[index];
    if (pressed.scancode == SDL_SCANCODE_KP_PERIOD) return key::PadDecimal;
    return key::Pad0 + (index + 1) % 10;
}

// Returns the virtual key of a letter or sign by the character that the layout has on the key.
int PrintedKey(int32_t printed) {
    if (printed >= 'a' && printed <= 'z') return printed - 'a' + 'A';
    switch (printed) {
    case ';':
        return key::Semicolon;
    case '=':
        return key::Equals;
    case ',':
        return key::Comma;
    case '-':
        return key::Minus;
    case '.':
        return key::Period;
    case '/':
        return key::Slash;
    case '`':
        return key::Backquote;
    case '[':
        return key::LeftBracket;
    case '\\':
        return key::Backslash;
    case ']':
        return key::RightBracket;
    case '\'':
        return key::Quote;
    default:
        return 0;
    }
}

// Returns the character that an American keyboard has on the key, for layouts without a Latin character there.
int32_t AmericanPrint(SDL_Scancode scancode) {
    if (scancode >= SDL_SCANCODE_A && scancode <= SDL_SCANCODE_Z) return 'a' + (scancode - SDL_SCANCODE_A);
    constexpr std::string_view signs = "-=[]\\\\;'`,./"; // in the order of the scan codes
    int index = scancode - SDL_SCANCODE_MINUS;
    return index >= 0 && index < static_cast<int>(signs.size()) ? signs[static_cast<size_t>(index)] : 0;
}

// True for the keys of letters if the layout has no Latin ones. They are as on an American keyboard, even if the layout
// has a sign there, as Hebrew ones have.
bool IsForeignLetter(SDL_Scancode code) {
    return code >= SDL_SCANCODE_A && code <= SDL_SCANCODE_Z && !SDL_GetScancodeFromKey('a');
}

// Returns the virtual key of a key whose own character has none. It is the one that an American keyboard has in the
// same place. If the layout has that on another key, it is the one from the place of the other key, and so on. So no
// two keys are the same.
int PlaceKey(SDL_Scancode code) {
    constexpr int kMaxSteps = 50; // only reached if the layout has changed since the event
    int32_t character = AmericanPrint(code);
    for (int step = 0; step < kMaxSteps; ++step) {
        const SDL_Scancode other = SDL_GetScancodeFromKey(character);
        if (other == SDL_SCANCODE_INTERNATIONAL1) return key::International;
        if (!AmericanPrint(other) || IsForeignLetter(other)) break;
        character = AmericanPrint(other);
    }
    return PrintedKey(character);
}

} // namespace

int VirtualKeyOf(const SDL_Keysym &pressed) {
    SDL_Scancode code = pressed.scancode;
    if (const KeyEntry *fixed = FindFixedKey(code)) return fixed->virtualKey;
    if (code >= SDL_SCANCODE_1 && code <= SDL_SCANCODE_0) return '0' + (code - SDL_SCANCODE_1 + 1) % 10;
    if (code >= SDL_SCANCODE_F1 && code <= SDL_SCANCODE_F12) return key::F1 + (code - SDL_SCANCODE_F1);
    if (code >= SDL_SCANCODE_F13 && code <= SDL_SCANCODE_F24) return key::F1 + 12 + (code - SDL_SCANCODE_F13);
    if (code >= SDL_SCANCODE_KP_1 && code <= SDL_SCANCODE_KP_PERIOD) return PadKey(pressed);
    if (IsForeignLetter(code)) return PrintedKey(AmericanPrint(code));
    // Turkish keyboards have an I without a dot where others have their I, and another one with a dot.
    constexpr SDL_Keycode kDotlessI = 0x131;
    if (SDL_GetKeyFromScancode(SDL_SCANCODE_I) == kDotlessI) {
        if (code == SDL_SCANCODE_I) return 'I';
        if (pressed.sym == 'i') return key::Quote;
    }
    int printed = PrintedKey(pressed.sym);
    return printed ? printed : PlaceKey(code);
}

intptr_t GetKeyVariantBits(const SDL_Keysym &pressed) {
    if (pressed.scancode == SDL_SCANCODE_RSHIFT) return keybits::RightShift;
    const KeyEntry *fixed = FindFixedKey(pressed.scancode);
    return fixed && fixed->extended ? keybits::Extended : 0;
}

int ControlCharacterOf(int virtualKey, uint32_t sdlModifiers) {
    bool control = sdlModifiers & KMOD_CTRL;
    switch (virtualKey) {
    case key::Backspace:
        return control ? 127 : 8;
    case key::Enter:
        return control ? 10 : 13;
    case key::Tab:
        return control ? 0 : 9;
    case key::Escape:
        return 27;
    default:
        return control && virtualKey >= 'A' && virtualKey <= 'Z' ? virtualKey - 'A' + 1 : 0;
    }
}

} // namespace platform::detail
