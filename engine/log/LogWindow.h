#pragma once

#include "engine/common/log/ILog.h"
#include "platform/dialog/Dialog.h"
#include "platform/dialog/TextView.h"

#include <deque>
#include <mutex>

namespace kivo::common {

// The newest commands, and the one of them that is shown.
class CommandHistory {
public:
    void Add(std::string command);
    // One step to an older (-1) or a newer one (1); null when there is none.
    const std::string *Step(int direction);

private:
    static constexpr size_t kCapacity = 49;
    std::deque<std::string> commands_;
    int index_ = -1;
};

// The log in a window of its own, above a command line whose lines the scripts take as debug input. Lines that are
// written while it is hidden never show. Write is for any thread and only gathers text, so that a burst of lines costs
// one message and one repaint; all else is for the main thread.
class LogWindow final : public ILogOutput {
public:
    // Its user's closing it takes it out of that log.
    explicit LogWindow(ILog &log);
    ~LogWindow(); // keeps the font size for the next run

    void Write(int channel, std::string_view prefix, std::string_view text) override;
    void SetOption(std::string_view, std::string_view) override {}
    void Open() override;
    void Close() override;
    void Flush() override {}

    // By 2 a notch, while it is below 30 or above 12.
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
