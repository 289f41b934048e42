#pragma once

#include "platform/Window.h"

// What the window manager puts around a client area. Main thread only.

namespace platform {

namespace message {
// To a window with a fixed frame, whenever the window manager has made that thicker or thinner.
inline constexpr uint32_t FrameChanged = 131;
} // namespace message

// Its thickness on each side, in pixels; zeros where nobody manages windows.
Rect GetFrameExtents(WindowHandle window);
// On the screen, with the frame. Size 0 x 0 when there is no such window.
Rect GetFrameRect(WindowHandle window);
// The client area keeps at least one pixel.
void SetFrameRect(WindowHandle window, const Rect &frame);
// Takes away the sizing frame and the boxes that minimise and maximise, for good.
void FixFrame(WindowHandle window);

} // namespace platform
