#include "engine/log/LogWindow.h"

#include "engine/common/NumberText.h"
#include "engine/common/log/ILogSink.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "platform/MessageWindow.h"
#include "platform/Settings.h"

#include <utility>

namespace kivo::common {

using namespace platform::dialog;

namespace {

constexpr char kSettingKey[] = "Kivo/Run-time Debug", kFontSizeName[] = "Font Size";
constexpr uint32_t kTextPending = 1537;
constexpr size_t kMaxTextSize = 65536, kKeptText = 32768; // bytes
constexpr int kUsualFontSize = 12, kCommandHeight = 80;

constexpr TextStyle kOutputStyle{.text = 0xAADEFF, .background = 0x000000, .selection = 0x264F78};

int ReadFontSize() {
    int32_t size = kUsualFontSize;
    ReadNumber(platform::ReadSetting(kSettingKey, kFontSizeName).value_or(""), size);
    return size >= 1 && size <= 200 ? size : kUsualFontSize; // the file can contain any value
}

// Keeps the end of the text. If the cut is inside a character, removes the rest of that character.
std::string_view KeepEnd(std::string_view text) {
    text.remove_prefix(text.size() - kKeptText);
    for (int i = 0; i < 3 && (text.front() & 0xC0) == 0x80; ++i) text.remove_prefix(1);
    return text;
}

} // namespace

void CommandHistory::Add(std::string command) {
    commands_.push_back(std::move(command));
    if (commands_.size() > kCapacity) commands_.pop_front();
    index_ = int(commands_.size()) - 1;
}

const std::string *CommandHistory::Step(int direction) {
    if (index_ + direction < 0 || index_ + direction >= int(commands_.size())) return nullptr;
    return &commands_[size_t(index_ += direction)];
}

LogWindow::LogWindow(ILog &log)
    : log_(log), view_(dialog_.Add<TextView>(platform::Rect{})), command_(dialog_.Add<EditField>(platform::Rect{})),
      mailbox_(platform::CreateMessageWindow([this](const platform::Message &) { ShowPending(); })) {
    command_.isFramed = false;
    command_.isMultiLine = true;
    command_.editor.limit = 1999;
    command_.onKeyUp = [this](Key key) { RecallCommand(key); };
    dialog_.Focus(command_);
    dialog_.onKeyboardGained = [this] { dialog_.Focus(command_); };
    dialog_.onEnter = [this] { RunCommand(); };
    dialog_.onResize = [this](platform::Size size) { LayOut(size); };
    dialog_.onZoom = [this](int notchesUp) { SetFontSize(ZoomFont(fontSize_, notchesUp)); };
    dialog_.onCloseRequest = [this] { log_.RemoveOutput(this); };
    SetFontSize(ReadFontSize());
    Append({}, "======================= Kivo Run-time Debug Window =======================\r\n");
    Append({}, "[NOTE] Use ctrl + wheel to change font size.\r\n");
}

LogWindow::~LogWindow() {
    log_.RemoveOutput(this);
    platform::DestroyMessageWindow(mailbox_);
    platform::WriteSetting(kSettingKey, kFontSizeName, std::to_string(fontSize_));
}

// --- Window

void LogWindow::Open() {
    ShowPending();
    dialog_.SetVisible(true);
    isVisible_ = dialog_.IsOpen() || dialog_.OpenResizable("Run-time Debug", {0, 0}, {640, 512});
}

void LogWindow::Close() {
    isVisible_ = false;
    dialog_.SetVisible(false);
}

void LogWindow::LayOut(platform::Size size) {
    const int border = std::max(size.height - kCommandHeight, 0);
    view_.area = {0, 0, size.width, border};
    command_.area = {0, border, size.width, size.height};
}

int LogWindow::ZoomFont(int size, int notchesUp) {
    if (notchesUp > 0 && size < 30) return size + 2;
    return notchesUp < 0 && size > kUsualFontSize ? size - 2 : size;
}

void LogWindow::SetFontSize(int size) {
    if (std::exchange(fontSize_, size) == size) return;
    TextStyle style = kOutputStyle;
    style.font = command_.style.font = {.size = size, .isFixedWidth = true};
    view_.SetStyle(style);
}

// --- Lines

void LogWindow::Write(int, std::string_view prefix, std::string_view text) {
    if (isVisible_) Append(prefix, text);
}

void LogWindow::Append(std::string_view prefix, std::string_view text) {
    const std::lock_guard lock(pendingLock_);
    if (pending_.empty()) platform::PostMessage(mailbox_, kTextPending);
    pending_.append(prefix).append(text).append("\r\n");
    // The main thread is not processing messages. The remaining text is still above the limit, so it will replace the
    // old text.
    if (pending_.size() > 4 * kMaxTextSize) pending_.erase(0, pending_.size() - kMaxTextSize - 1);
}

void LogWindow::ShowPending() {
    std::string taken;
    {
        const std::lock_guard lock(pendingLock_);
        taken.swap(pending_);
    }
    if (taken.empty()) return;
    if (view_.GetText().size() + taken.size() <= kMaxTextSize)
        view_.Append(taken);
    else
        view_.SetText(KeepEnd(view_.GetText() + taken));
    dialog_.Invalidate();
}

// --- Commands

void LogWindow::RunCommand() {
    if (!dialog_.HasFocus(command_)) return;
    if (ILogSink *sink = g_interfaces.logSink) sink->QueueScriptCommand(command_.GetText().c_str());
    history_.Add(command_.GetText());
    command_.editor.Press(Key::SelectAll);
    dialog_.Paint();
}

void LogWindow::RecallCommand(Key key) {
    const std::string *command = key == Key::Up || key == Key::Down ? history_.Step(key == Key::Up ? -1 : 1) : nullptr;
    if (!command) return;
    command_.SetText(*command);
    command_.editor.Press(Key::SelectAll);
}

} // namespace kivo::common
