#pragma once

#include "engine/gl/GLContextMgr.h"
#include "engine/gl/GLLog.h"
#include "platform/Window.h"

#include <gtest/gtest.h>

#include <string>

namespace kivo::gl {

class TextLog final : public GLogInterface {
public:
    void Error(const char *line) override { Add("error: ", line); }
    void Warning(const char *line) override { Add("warning: ", line); }
    void Log(int, const char *line) override { Add("", line); }

    std::string text;

private:
    void Add(const char *kind, const char *line) { text.append(kind).append(line).append("\n"); }
};

// A window of 64 x 32 pixels. Its main context is current on this thread.
class MainContext : public testing::Test {
protected:
    MainContext() {
        SetGLLog(log_);
        platform::RegisterWindowClass({.name = "GL", .procedure = platform::DefaultWindowProc});
        window_ = platform::CreateWindow("GL", "", platform::style::Visible, {0, 0, 64, 32});
        main_ = manager_.CreateMainContext({.window = window_});
    }
    ~MainContext() override {
        manager_.DestroyAllContexts();
        SetGLLog(nullptr);
        platform::DestroyWindow(window_);
        platform::UnregisterWindowClass("GL");
    }

    std::string TakeLog() { return std::exchange(log_->text, {}); }

    std::shared_ptr<TextLog> log_ = std::make_shared<TextLog>();
    GLContextMgr &manager_ = GLContextMgr::Instance();
    platform::WindowHandle window_ = 0;
    uint32_t main_ = 0;
};

} // namespace kivo::gl
