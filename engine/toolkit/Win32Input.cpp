#include "engine/toolkit/Win32Input.h"

#include "platform/Input.h"

namespace kivo::toolkit {

namespace {

struct ModifierKey {
    int key;
    int bit;
};

constexpr ModifierKey kHeldKeys[] = {
    {platform::key::LeftShift, ModifierMask::LeftShift},     {platform::key::RightShift, ModifierMask::RightShift},
    {platform::key::LeftControl, ModifierMask::LeftControl}, {platform::key::RightControl, ModifierMask::RightControl},
    {platform::key::LeftAlt, ModifierMask::LeftAlt},         {platform::key::RightAlt, ModifierMask::RightAlt},
    {platform::key::LeftSystem, ModifierMask::LeftSystem},   {platform::key::RightSystem, ModifierMask::RightSystem},
};

constexpr ModifierKey kLocks[] = {
    {platform::key::NumLock, ModifierMask::NumLock},
    {platform::key::CapsLock, ModifierMask::CapsLock},
    {platform::key::ScrollLock, ModifierMask::ScrollLock},
};

} // namespace

int Win32Input::GetScreenWidth() { return platform::GetScreenSize().width; }
int Win32Input::GetScreenHeight() { return platform::GetScreenSize().height; }

bool Win32Input::GetCursorScreenPos(Point &point) {
    platform::Point position = platform::GetCursorPosition();
    point = {position.x, position.y};
    return true;
}

bool Win32Input::IsKeyDown(int key) { return platform::IsKeyDown(key); }
bool Win32Input::IsKeyOn(int key) { return platform::IsKeyOn(key); }

int Win32Input::GetModifiers() {
    int modifiers = 0;
    for (const ModifierKey &held : kHeldKeys)
        if (platform::IsKeyDown(held.key)) modifiers |= held.bit;
    for (const ModifierKey &lock : kLocks)
        if (platform::IsKeyOn(lock.key)) modifiers |= lock.bit;
    return modifiers;
}

} // namespace kivo::toolkit
