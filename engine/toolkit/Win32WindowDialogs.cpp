// The boxes and dialogs that a window shows.

#include "engine/toolkit/IDialogs.h"
#include "engine/toolkit/Win32Window.h"

#include <utility>

namespace kivo::toolkit {

int Win32Window::NativeMessageBox(const MessageBoxParams &params) {
    using enum platform::MessageBoxAnswer;
    switch (platform::ShowMessageBox(nativeHandle_, params.text, params.caption, params.buttons)) {
    case Cancel:
        return 1;
    case Yes:
        return 2;
    case Retry:
        return 4;
    case Abort:
        return 5;
    case Ignore:
        return 6;
    case Ok:
    case No:
        return 0;
    }
    return 0;
}

IInputDlg *Win32Window::GetInputDlg() const {
    IInputDlg *dialog = Dialogs::Instance().input;
    return dialog && (dialog->HasParent() || dialog->Init(nativeHandle_)) ? dialog : nullptr;
}

bool Win32Window::ShowInputView(const InputViewParams &params) {
    IInputDlg *dialog = GetInputDlg();
    if (!dialog) return false;
    inputFinishCallback_ = params.callback;
    dialog->SetButtonsHidden(params.width >= 1 && params.height >= 1);
    dialog->SetRect(params.x, params.y, params.width, params.height);
    dialog->SetTextColor(params.fontColor);
    dialog->SetText(params.text);
    dialog->SetFontSize(params.fontSize);
    dialog->Show(true);
    return true;
}

void Win32Window::SetInputViewBgColor(uint32_t color) {
    if (IInputDlg *dialog = GetInputDlg()) dialog->SetBackgroundColor(color);
}

void Win32Window::SetInputViewLocation(int x, int y, int width, int height) {
    if (IInputDlg *dialog = GetInputDlg()) dialog->SetRect(x, y, width, height);
}

IPickImageDlg *Win32Window::GetPickImageDlg() const {
    IPickImageDlg *picker = Dialogs::Instance().pickImage;
    bool free = picker && !pickImageCallback_;
    return free && (picker->HasParent() || picker->SetParentWindow(nativeHandle_)) ? picker : nullptr;
}

bool Win32Window::PickImage(int smallWidth, int smallHeight, int bigWidth, int bigHeight,
                            std::shared_ptr<PickImageCallback> callback) {
    IPickImageDlg *picker = GetPickImageDlg();
    if (!picker) return false;
    pickImageCallback_ = std::move(callback);
    picker->SetOptions(nullptr);
    picker->SetSizes(smallWidth, smallHeight, bigWidth, bigHeight);
    picker->Start();
    return true;
}

bool Win32Window::PickImageEx(const PickImageOptions &options, std::shared_ptr<PickImageCallback> callback) {
    IPickImageDlg *picker = GetPickImageDlg();
    if (!picker) return false;
    pickImageCallback_ = std::move(callback);
    picker->SetOptions(&options);
    picker->Start();
    return true;
}

void Win32Window::DropDialogCallbacks() {
    inputFinishCallback_.reset();
    pickImageCallback_.reset();
}

void Win32Window::OnInputFinished(bool confirmed, std::unique_ptr<std::string> text) {
    auto callback = std::exchange(inputFinishCallback_, nullptr);
    if (callback) callback->OnInputFinish(text ? *text : "", confirmed);
}

void Win32Window::OnImagePicked() {
    const IPickImageDlg *picker = Dialogs::Instance().pickImage;
    auto callback = std::exchange(pickImageCallback_, nullptr);
    if (callback && picker) callback->OnPickImage(picker->GetStatus(), picker->GetSmallPath(), picker->GetBigPath());
}

} // namespace kivo::toolkit
