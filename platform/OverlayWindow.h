#pragma once

#include "platform/Window.h"

#include <memory>
#include <vector>

namespace platform {

// A rectangle at any position. The members have 64 bits, so that sums and products of 32-bit values fit.
struct Area {
    int64_t x = 0, y = 0, width = 0, height = 0;
    bool IsEmpty() const { return width <= 0 || height <= 0; }
    bool operator==(const Area &) const = default;
};

// Pixels as rows from the top, with the bytes B, G, R and an unused one. Does not own them.
struct PixelRows {
    const uint8_t *first = nullptr;
    ptrdiff_t pitch = 0;
};

// A borderless window that covers a part of another window and shows pixels. It moves and hides with its owner, is
// clipped to it, and never takes the keyboard focus. It also works without a display, but then it is invisible. Main
// thread only.
class OverlayWindow {
public:
    enum class Mouse { Kept, PassedOn }; // PassedOn: the owner gets the events, as if nothing covered it
    // Creates a hidden, empty window. Null if the owner does not exist, or if the display refuses.
    static std::unique_ptr<OverlayWindow> Create(WindowHandle owner, Mouse mouse = Mouse::Kept);
    ~OverlayWindow();

    // Sets the position in the owner's client area, and makes the content black. Call it again when the owner's size
    // has changed.
    void Place(const Area &area);
    const Area &GetArea() const { return area_; }
    void SetVisible(bool isVisible);
    // Draws the part `source` of the pixels, scaled to `destination` in this window without smoothing. The rest of the
    // window becomes black.
    void Draw(PixelRows pixels, const Area &source, const Area &destination);
    // Call often: repaints the window if necessary. Returns how many times the left button was pressed in it since the
    // last call.
    int Update();

private:
    struct Native;
    explicit OverlayWindow(WindowHandle owner);
    bool IsOnScreen() const;
    void UpdateMapping();

    const WindowHandle owner_;
    std::unique_ptr<Native> native_; // null without a display
    Area area_, inside_;             // the position as set, and the part of it inside the owner
    bool isVisible_ = false, needsPaint_ = false;
    std::vector<uint32_t> backBuffer_; // pixels of `inside_`
};

} // namespace platform
