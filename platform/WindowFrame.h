#pragma once

#include "platform/Window.h"

// The frame that the window manager puts around a client area. Main thread only.

namespace platform {

namespace message {
// Posted to a window when the window manager has changed the thickness of its frame (see WatchFrame).
inline constexpr uint32_t FrameChanged = 131;
} // namespace message

// Thickness of the frame on each side in pixels. Zeros if there is no window manager.
Rect GetFrameExtents(WindowHandle window);
// Position and size on the screen, including the frame. Size 0 x 0 if there is no such window.
Rect GetFrameRect(WindowHandle window);
// Moves and resizes the window together with its frame. The client area keeps at least one pixel.
void SetFrameRect(WindowHandle window, const Rect &frame);
// From now on, the window gets message::FrameChanged.
void WatchFrame(WindowHandle window);
// Permanently removes the sizing border and the buttons that minimize and maximize.
void FixFrame(WindowHandle window);

} // namespace platform
