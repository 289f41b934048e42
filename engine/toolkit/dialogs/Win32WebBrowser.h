#pragma once

#include "engine/toolkit/IDialogs.h"
#include "platform/ScopedProcess.h"

#include <optional>

namespace kivo::toolkit {

// Shows a web page in a window over the parent's client area, one page at a time. The window belongs to a separate
// program (client/webview), which ends with this object. Main thread only.
class Win32WebBrowser final : public IWebBrowser {
public:
    // The program is called as `program ADDRESS X Y WIDTH HEIGHT`, with the corner of its frame and the size of the
    // page.
    static constexpr char kProgram[] = "webview", kLibrary[] = "libwebkit2gtk-4.1.so.0";
    static constexpr int kNoLibrary = 3; // its exit code

    Win32WebBrowser(); // uses the program next to the client
    explicit Win32WebBrowser(std::string program) : program_(std::move(program)) {}

    bool HasParent() const override { return parent_; }
    bool SetParentWindow(int parentWindow) override { return !parent_ && (parent_ = parentWindow); }
    // Does nothing if a page is already open, or if there is no display.
    void Open(const std::string &url) override;
    void Close() override { page_.reset(); }
    bool IsOpen() const { return page_ && page_->IsRunning(); }

private:
    const std::string program_;
    int parent_ = 0;
    std::optional<platform::ScopedProcess> page_;
};

} // namespace kivo::toolkit
