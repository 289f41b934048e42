#pragma once

#include "engine/toolkit/InputEvent.h"

namespace kivo::toolkit {

// The current state of keyboard, mouse and screen. Main thread only.
class Win32Input {
public:
    static int GetScreenWidth(); // of the first screen, pixels
    static int GetScreenHeight();
    static bool GetCursorScreenPos(Point &point);
    static bool IsKeyDown(int key);
    static bool IsKeyOn(int key); // for lock keys
    static int GetModifiers();    // ModifierMask
};

} // namespace kivo::toolkit
