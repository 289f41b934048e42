#pragma once

#include "engine/toolkit/dialogs/Win32InputDlg.h"
#include "engine/toolkit/dialogs/Win32PickImageDlg.h"
#include "engine/toolkit/dialogs/Win32WebBrowser.h"

namespace kivo::toolkit {

// Provides the process's Dialogs while it exists. At the end, open dialogs close without a result.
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
