#pragma once

#include "engine/toolkit/IDialogs.h"
#include "platform/dialog/Dialog.h"
#include "platform/dialog/EditField.h"

namespace kivo::toolkit {

// Rectangles in the parent's client area. Hidden buttons have empty ones.
struct InputLayout {
    platform::Rect whole, field, ok, cancel;
};
// If `rect` is empty, uses a strip along the upper edge.
InputLayout LayOutInput(platform::Rect rect, bool areButtonsHidden, int clientWidth);

// A text field over the game, in which the player types a line. While it is open, the game gets no input from keys or
// mouse. However it closes, the parent gets WindowMessage::InputFinished once. Main thread only.
class Win32InputDlg final : public IInputDlg {
public:
    Win32InputDlg();
    ~Win32InputDlg() override;

    bool HasParent() const override { return parent_; }
    bool Init(int parentWindow) override { return (parent_ = parentWindow); }
    void SetButtonsHidden(bool hidden) override;
    void SetRect(int x, int y, int width, int height) override;
    void SetTextColor(uint32_t color) override;
    void SetBackgroundColor(uint32_t color) override;
    void SetText(const std::string &text) override; // removes invalid UTF-8
    void SetFontSize(float pixels) override;        // height of a whole line; 0: the default of the dialogs
    void Show(bool show) override;

private:
    static constexpr uint32_t kNoColor = 0xFFFFFFFF;

    void Refresh();
    void End(bool isConfirmed);

    platform::dialog::Dialog dialog_;
    platform::dialog::EditField &field_;
    platform::dialog::Button &ok_, &cancel_;
    platform::WindowHandle parent_ = 0;
    platform::WindowHandle mailbox_; // any message cancels a dialog that cannot be seen
    platform::Rect rect_;
    uint32_t backgroundColor_ = kNoColor;
    bool areButtonsHidden_ = false, isShown_ = false;
};

} // namespace kivo::toolkit
