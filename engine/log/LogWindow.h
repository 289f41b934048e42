#pragma once

#include "engine/common/log/ILog.h"
#include "platform/dialog/Dialog.h"
#include "platform/dialog/TextView.h"

#include <deque>
#include <mutex>

namespace kivo::common {

// The last commands, and the one that is currently shown.
class CommandHistory {
public:
    void Add(std::string command);
    // Moves to an older (-1) or newer (1) command. Null if there is none.
    const std::string *Step(int direction);

private:
    static constexpr size_t kCapacity = 49;
    std::deque<std::string> commands_;
    int index_ = -1;
};

// A window with the log and a command line, whose input is passed to the scripts as debug input. Lines that are written
// while the window is hidden are never shown. Write is thread-safe and only collects text, so that many lines cause
// only one message and one repaint. All other functions must be called on the main thread.
class LogWindow final : public ILogOutput {
public:
    // If the user closes the window, it removes itself from `log`.
    explicit LogWindow(ILog &log);
    ~LogWindow(); // saves the font size for the next run

    void Write(int channel, std::string_view prefix, std::string_view text) override;
    void SetOption(std::string_view, std::string_view) override {}
    void Open() override;
    void Close() override;
    void Flush() override {}

    // Returns the next font size: 2 larger if it is below 30, or 2 smaller if it is above 12.
    static int ZoomFont(int size, int notchesUp);

    const platform::dialog::TextView &GetView() const { return view_; }
    int GetPaintCount() const { return dialog_.GetPaintCount(); }

private:
    void Append(std::string_view prefix, std::string_view text);
    void ShowPending();
    void SetFontSize(int size);
    void LayOut(platform::Size size);
    void RunCommand();
    void RecallCommand(platform::dialog::Key key);

    ILog &log_;
    platform::dialog::Dialog dialog_;
    platform::dialog::TextView &view_;
    platform::dialog::EditField &command_;
    CommandHistory history_;
    int fontSize_ = 0;

    const platform::WindowHandle mailbox_;
    std::atomic<bool> isVisible_ = false;
    std::mutex pendingLock_;
    std::string pending_;
};

} // namespace kivo::common
