#pragma once

#include "engine/toolkit/dialogs/Win32InputDlg.h"
#include "engine/toolkit/dialogs/Win32PickImageDlg.h"
#include "engine/toolkit/dialogs/Win32WebBrowser.h"

namespace kivo::toolkit {

// The process's Dialogs, for as long as this lives. What is open at its end closes without an answer.
class DesktopDialogs {
public:
    DesktopDialogs() { Dialogs::Instance() = {&input_, &pickImage_, &webBrowser_}; }
    ~DesktopDialogs() { Dialogs::Instance() = {}; }

private:
    Win32InputDlg input_;
    Win32PickImageDlg pickImage_;
    Win32WebBrowser webBrowser_;
};

} // namespace kivo::toolkit
