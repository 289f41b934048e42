#include "platform/Keyboard.h"

#include "platform/Input.h"

#include <SDL.h>

namespace platform::detail {

namespace {

struct ModifierKeys {
    int either, left, right;
};
constexpr ModifierKeys kModifierKeys[] = {{key::Shift, key::LeftShift, key::RightShift},
                                          {key::Control, key::LeftControl, key::RightControl},
                                          {key::Alt, key::LeftAlt, key::RightAlt}};

bool IsRightKey(int virtualKey, intptr_t bits) {
    return virtualKey == key::Shift ? (bits & (0xFF << 16)) == keybits::RightShift : (bits & keybits::Extended) != 0;
}

} // namespace

void Keyboard::Update(const Message &message) {
    const bool down = message.id == message::KeyDown || message.id == message::SysKeyDown;
    const bool up = message.id == message::KeyUp || message.id == message::SysKeyUp;
    if ((!down && !up) || message.wParam >= held_.size()) return;
    int virtualKey = static_cast<int>(message.wParam);
    for (const ModifierKeys &twins : kModifierKeys)
        if (twins.either == virtualKey) virtualKey = IsRightKey(virtualKey, message.lParam) ? twins.right : twins.left;
    held_[static_cast<size_t>(virtualKey)] = down;
}

bool Keyboard::IsHeld(int virtualKey) const {
    for (const ModifierKeys &twins : kModifierKeys)
        if (twins.either == virtualKey) return IsHeld(twins.left) || IsHeld(twins.right);
    const auto index = static_cast<size_t>(virtualKey);
    return index < held_.size() && held_[index];
}

bool Keyboard::IsOn(int lockKey) const {
    switch (lockKey) {
    case key::NumLock:
        return locks_ & KMOD_NUM;
    case key::CapsLock:
        return locks_ & KMOD_CAPS;
    case key::ScrollLock:
        return locks_ & KMOD_SCROLL;
    default:
        return false;
    }
}

} // namespace platform::detail
