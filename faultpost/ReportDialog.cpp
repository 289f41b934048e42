#include "faultpost/ReportDialog.h"

#include "engine/framework/Clock.h"
#include "engine/framework/Path.h"
#include "faultpost/ReportCollector.h"
#include "platform/Desktop.h"
#include "platform/Files.h"
#include "platform/Process.h"
#include "platform/dialog/Dialog.h"

namespace kivo::faultpost {

namespace {

using namespace platform::dialog;

constexpr char kApology[] = "很抱歉，游戏出现了未知错误。系统已生成一个错误报告，并正发送到我们的服\n\n"
                            "务器，以便进一步了解及解决该问题。感谢您的配合与支持！";
constexpr char kTip[] = "温馨提示：若错误重复出现，建议先运行游戏目录下的mendkit.exe进行修复。\n\n"
                        "                    若修复无效，您可登录官方论坛或联系游戏客服进行详细咨询。";
constexpr char kSending[] = "报告上传中（上传完成后，请重启游戏）";
constexpr char kArrived[] = "上传完成，请重启游戏";
constexpr char kFailed[] = "上传失败，请重启游戏";

constexpr double kUploadDelayMs = 1000; // gives the client time to exit and close its log
constexpr double kTickMs = 200;

// A white exclamation mark on a red circle.
platform::CursorFrame DrawIcon() {
    constexpr int side = 32;
    platform::CursorFrame icon{.width = side, .height = side, .pixels = std::vector<uint32_t>(side * side, 0x00E5484D)};
    Canvas canvas(icon.pixels, {side, side});
    canvas.Fill({1, 1, 31, 31}, 0xE5484D, 15);
    canvas.Fill({14, 7, 18, 19}, 0xFFFFFF, 2);
    canvas.Fill({14, 22, 18, 26}, 0xFFFFFF, 2);
    std::vector<uint32_t> disc(side * side); // Canvas does not support transparency
    Canvas(disc, {side, side}).Fill({1, 1, 31, 31}, 0xFF, 15);
    for (size_t i = 0; i < disc.size(); ++i) icon.pixels[i] |= disc[i] << 24;
    return icon;
}

void OpenPage(const char *setting) {
    if (const std::string address = GetSetting(setting); !address.empty()) platform::OpenUrl(address);
}

// The common parts of both editions' dialogs: a status line, a progress bar, and buttons that are disabled until the
// upload has ended.
class ReportDialog {
public:
    explicit ReportDialog(ReportCollector &collector) : collector_(collector) {}

    void OpenMainEdition() {
        dialog_.Add<Label>(Units(20, 22, 282, 24), kApology);
        dialog_.Add<Label>(Units(21, 64, 284, 28), kTip);
        status_ = &dialog_.Add<ReadOnlyLine>(Units(20, 106, 156, 12));
        bar_ = &dialog_.Add<ProgressBar>(Units(20, 122, 278, 14));
        AddButton(19, 154, "重启游戏", [this] { OnRestart(); });
        AddButton(107, 154, "论坛咨询", [] { OpenPage("ForumUrl"); });
        AddButton(160, 154, "联系客服", [] { OpenPage("ServiceUrl"); });
        AddButton(249, 154, "关闭", [this] { dialog_.Close(); });
        Open("《Velmora》异常报告", Units(0, 0, 320, 175), DrawIcon());
    }

    void OpenHdEdition() {
        dialog_.Add<Label>(Units(20, 22, 282, 24), kApology);
        status_ = &dialog_.Add<ReadOnlyLine>(Units(20, 66, 156, 12));
        bar_ = &dialog_.Add<ProgressBar>(Units(18, 78, 278, 14));
        AddButton(127, 102, "关闭", [this] { dialog_.Close(); });
        Open("《VelmoraHD》异常报告", Units(0, 0, 316, 128), {});
    }

    bool IsOpen() const { return dialog_.IsOpen(); }

    void OnTimer() {
        if (!IsOpen() || isOver_) return;
        isOver_ = collector_.IsDone();
        bar_->percent = collector_.Notifier().GetProgress().percent;
        if (isOver_ && collector_.GetReport().project == kHdEdition) bar_->percent = 100;
        status_->text = !isOver_ ? kSending : collector_.HasArrived() ? kArrived : kFailed;
        for (Button *button : buttons_) button->enabled = isOver_;
        if (isOver_) dialog_.onCloseRequest = [this] { dialog_.Close(); };
        dialog_.Paint();
    }

private:
    void AddButton(int x, int y, const char *text, std::function<void()> action) {
        buttons_.push_back(&dialog_.Add<Button>(Units(x, y, 50, 14), text, std::move(action)));
        buttons_.back()->enabled = false;
    }
    void Open(const char *caption, const platform::Rect &area, const platform::CursorFrame &icon) {
        dialog_.Open(caption, {area.right, area.bottom}, icon);
    }
    // The game's launcher is in the parent folder of the sender.
    void OnRestart() {
        platform::StartChild({framework::JoinPath(framework::GetExecutableDir().GetParent(), "startgate").ToString()});
        dialog_.Close();
    }

    ReportCollector &collector_;
    Dialog dialog_;
    ReadOnlyLine *status_ = nullptr;
    ProgressBar *bar_ = nullptr;
    std::vector<Button *> buttons_;
    bool isOver_ = false;
};

// Waits and dispatches messages. Returns false if the process has to quit.
bool WaitForUser(ReportDialog &dialog, double milliseconds) {
    const bool wasOpen = dialog.IsOpen();
    for (const double end = sys::GetTimeMs() + milliseconds; sys::GetTimeMs() < end && dialog.IsOpen() == wasOpen;) {
        if (platform::IsQuitPending()) return false;
        sys::Sleep(15);
    }
    return true;
}

} // namespace

void RunReportDialog(ReportCollector &collector) {
    const std::string &project = collector.GetReport().project;
    if (project != kMainEdition && project != kHdEdition) return;
    ReportDialog dialog(collector);
    if (!collector.IsSilent() && Dialog::CanShow())
        project == kMainEdition ? dialog.OpenMainEdition() : dialog.OpenHdEdition();
    dialog.OnTimer();
    if (!WaitForUser(dialog, kUploadDelayMs)) return;
    collector.AppendUserDescription("");
    collector.StartUpload();
    while ((dialog.IsOpen() || !collector.IsDone()) && WaitForUser(dialog, kTickMs)) dialog.OnTimer();
}

} // namespace kivo::faultpost
