#pragma once

#include "engine/toolkit/KivoWindow.h"

// Dialogs over a game window: text input, choice of an image, a web page. The game's frames continue while they are
// open. Each dialog posts its result to its parent window (Win32Window.h).

namespace kivo::toolkit {

class IInputDlg {
public:
    virtual ~IInputDlg() = default;
    virtual bool HasParent() const = 0;
    virtual bool Init(int parentWindow) = 0; // false for 0
    virtual void SetButtonsHidden(bool hidden) = 0;
    virtual void SetRect(int x, int y, int width, int height) = 0; // in the client area
    virtual void SetTextColor(uint32_t color) = 0;                 // 0xRRGGBB
    virtual void SetBackgroundColor(uint32_t color) = 0;
    virtual void SetText(const std::string &text) = 0;
    virtual void SetFontSize(float pixels) = 0;
    virtual void Show(bool show) = 0;
};

class IPickImageDlg {
public:
    virtual ~IPickImageDlg() = default;
    virtual bool HasParent() const = 0;
    virtual bool SetParentWindow(int parentWindow) = 0;           // false for 0
    virtual void SetOptions(const PickImageOptions *options) = 0; // null: use the sizes
    virtual void SetSizes(int smallWidth, int smallHeight, int bigWidth, int bigHeight) = 0;
    virtual void Start() = 0;
    // The results of the last choice. The path of a missing copy is empty.
    virtual int GetStatus() const = 0;
    virtual std::string GetSmallPath() const = 0;
    virtual std::string GetBigPath() const = 0;
};

class IWebBrowser {
public:
    virtual ~IWebBrowser() = default;
    virtual bool HasParent() const = 0;
    virtual bool SetParentWindow(int parentWindow) = 0; // false for 0
    virtual void Open(const std::string &url) = 0;
    virtual void Close() = 0;
};

// Null for a dialog that is not available. Functions that need it then fail.
struct Dialogs {
    IInputDlg *input = nullptr;
    IPickImageDlg *pickImage = nullptr;
    IWebBrowser *webBrowser = nullptr;

    static Dialogs &Instance() {
        static Dialogs dialogs;
        return dialogs;
    }
};

} // namespace kivo::toolkit
