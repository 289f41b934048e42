#pragma once

#include "platform/Window.h"

#include <memory>
#include <vector>

namespace platform {

// A rectangle that may lie anywhere: sums and products of its 32-bit parts are taken in 64 bits.
struct Area {
    int64_t x = 0, y = 0, width = 0, height = 0;
    bool IsEmpty() const { return width <= 0 || height <= 0; }
    bool operator==(const Area &) const = default;
};

// Borrowed rows from the top, of the bytes B, G, R and one more.
struct PixelRows {
    const uint8_t *first = nullptr;
    ptrdiff_t pitch = 0;
};

// A borderless window that lies over a part of another one, and shows a block of pixels. It moves and hides with its
// owner, ends at its edges, and never takes the keyboard. Without a
// display it exists all the same, and nobody sees it. Main thread only.
class OverlayWindow {
public:
    enum class Mouse { Kept, PassedOn }; // the second: the owner hears it, as if nothing lay there
    // Hidden and empty. Null when there is no such owner, or the display refuses.
    static std::unique_ptr<OverlayWindow> Create(WindowHandle owner, Mouse mouse = Mouse::Kept);
    ~OverlayWindow();

    // In the owner's client area. Again after the owner has changed its size. It is black then.
    void Place(const Area &area);
    const Area &GetPlace() const { return place_; }
    void SetVisible(bool isVisible);
    // `source` of the pixels, stretched by the nearest pixel over `destination` in this window; black around it.
    void Draw(PixelRows pixels, const Area &source, const Area &destination);
    // To be called often: shows what has been drawn or uncovered. How often the left button was pressed in it since.
    int Update();

private:
    struct Native;
    explicit OverlayWindow(WindowHandle owner);
    bool IsOnScreen() const;
    void UpdateMapping();

    const WindowHandle owner_;
    std::unique_ptr<Native> native_; // null without a display
    Area place_, inside_;            // the second: what of it lies within the owner
    bool isVisible_ = false, needsPaint_ = false;
    std::vector<uint32_t> backBuffer_; // of `inside_`
};

} // namespace platform
