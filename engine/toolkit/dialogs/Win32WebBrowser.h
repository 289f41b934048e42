#pragma once

#include "engine/toolkit/IDialogs.h"
#include "platform/TetheredChild.h"

#include <optional>

namespace kivo::toolkit {

// Shows one page at a time in a window over the parent's client area. That window is a program of its own
// (client/webview), which ends with this object. Main thread only.
class Win32WebBrowser final : public IWebBrowser {
public:
    // The program is called as `program ADDRESS X Y WIDTH HEIGHT`: the corner of its frame, and the size of its page.
    static constexpr char kProgram[] = "webview", kLibrary[] = "libwebkit2gtk-4.1.so.0";
    static constexpr int kNoLibrary = 3; // its exit code

    Win32WebBrowser(); // the program beside this one
    explicit Win32WebBrowser(std::string program) : program_(std::move(program)) {}

    bool HasParent() const override { return parent_; }
    bool SetParentWindow(int parentWindow) override { return !parent_ && (parent_ = parentWindow); }
    // Nothing while a page is open, and without a display.
    void Open(const std::string &url) override;
    void Close() override { page_.reset(); }
    bool IsOpen() const { return page_ && page_->IsRunning(); }

private:
    const std::string program_;
    int parent_ = 0;
    std::optional<platform::TetheredChild> page_;
};

} // namespace kivo::toolkit
