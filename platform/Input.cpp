#include "platform/Input.h"

#include "platform/Keyboard.h"
#include "platform/WindowTable.h"

#include <SDL.h>

namespace platform {

bool IsKeyDown(int virtualKey) { return detail::GetKeyboard().IsHeld(virtualKey); }
bool IsKeyOn(int virtualKey) { return detail::GetKeyboard().IsOn(virtualKey); }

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

void TrackMouseLeave(WindowHandle window) {
    if (auto *record = detail::FindWindow(window)) record->trackLeave = true;
}

} // namespace platform
