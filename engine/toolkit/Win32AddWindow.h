#pragma once

#include "engine/toolkit/Win32Window.h"

namespace kivo::toolkit {

// A second window. It can dock to a side of the main window, frame to frame, and then follows that window.
class Win32AddWindow final : public foundation::Implements<Win32AddWindow, Win32Window> {
public:
    static constexpr uint32_t kTypeId = 6020;
    static constexpr const char *kTypeName = "Win32AddWindow";

    ~Win32AddWindow() override { Shutdown(); }

    enum class Side { Left, Right, Top, Bottom };
    // Docking permanently removes the window's sizing frame and its boxes.
    void SetDocked(bool docked);
    void SetDockSide(Side side);
    void SetDockSize(int size); // pixels from the main window outwards, including this window's frame
    bool IsDocked() const { return docked_; }
    Side GetDockSide() const { return side_; }
    int GetDockSize() const { return size_; }

    // For hand-held devices.
    void UpdateField(int /*width*/, int /*height*/) {}
    void SetMessageMapTag(int) {}

    bool WndProc(uint32_t message, uintptr_t wParam, intptr_t lParam) override;

protected:
    bool CreateNative(const WindowParams &params) override;
    void DestroyNative() override;

private:
    void UpdateDockPosition();

    bool docked_ = false;
    Side side_ = Side::Left;
    int size_ = 0;
};

} // namespace kivo::toolkit
