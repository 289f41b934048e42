#include "engine/toolkit/dialogs/Win32InputDlg.h"

#include "engine/common/log/LogPrint.h"
#include "engine/toolkit/Win32Window.h"
#include "platform/MessageWindow.h"
#include "platform/Utf8.h"

#include <utility>

namespace kivo::toolkit {

using namespace platform::dialog;
using platform::Rect;

namespace {

constexpr platform::Size kButton{75, 23};
constexpr int kGap = 5, kStripHeight = 24;

bool IsLight(Color color) { return 3 * (color >> 16) + 6 * (color >> 8 & 0xFF) + (color & 0xFF) > 10 * 0xB0; }

std::string KeepValidUtf8(std::string_view text) {
    std::string kept;
    while (!text.empty()) {
        const std::string_view before = text;
        const bool isReplaced = platform::TakeUtf8Character(text) == 0xFFFD;
        const size_t length = before.size() - text.size();
        if (!isReplaced || length > 1) kept += before.substr(0, length);
    }
    return kept;
}

} // namespace

InputLayout LayOutInput(Rect rect, bool areButtonsHidden, int clientWidth) {
    if (rect.right <= rect.left || rect.bottom <= rect.top) rect = {0, 0, clientWidth, kStripHeight};
    if (areButtonsHidden) return {rect, rect};
    const auto buttonBefore = [&](int x) {
        return Rect{x - kGap - kButton.width, rect.top, x - kGap, rect.top + kButton.height};
    };
    const Rect cancel = buttonBefore(rect.right), ok = buttonBefore(cancel.left);
    return {{std::min(rect.left, ok.left), rect.top, rect.right, std::max(rect.bottom, ok.bottom)},
            {rect.left, rect.top, std::max(ok.left - kGap, rect.left), rect.bottom},
            ok,
            cancel};
}

Win32InputDlg::Win32InputDlg()
    : field_(dialog_.Add<EditField>(Rect{})), ok_(dialog_.Add<Button>(Rect{}, "确定", [this] { End(true); })),
      cancel_(dialog_.Add<Button>(Rect{}, "取消", [this] { End(false); })),
      mailbox_(platform::CreateMessageWindow([this](const platform::Message &) { End(false); })) {
    dialog_.onEnter = ok_.action;
    dialog_.onEscape = dialog_.onClickElsewhere = cancel_.action;
    dialog_.onResize = [this](platform::Size) { Refresh(); };
    field_.style.text = 0;
}

Win32InputDlg::~Win32InputDlg() { platform::DestroyMessageWindow(mailbox_); }

void Win32InputDlg::SetButtonsHidden(bool hidden) {
    areButtonsHidden_ = hidden;
    if (hidden) dialog_.Focus(field_);
    Refresh();
}

void Win32InputDlg::SetRect(int x, int y, int width, int height) {
    // These limits are far beyond any screen, and their sums still fit an int.
    const auto bounded = [](int pixels) { return std::clamp(pixels, -1'000'000, 1'000'000); };
    const Rect rect{bounded(x), bounded(y), bounded(x) + bounded(width), bounded(y) + bounded(height)};
    if (std::exchange(rect_, rect) != rect) Refresh();
}

void Win32InputDlg::SetTextColor(uint32_t color) {
    field_.style.text = color & 0xFFFFFF;
    Refresh();
}

void Win32InputDlg::SetBackgroundColor(uint32_t color) {
    if (std::exchange(backgroundColor_, color) != color) Refresh();
}

void Win32InputDlg::SetText(const std::string &text) {
    field_.SetText(KeepValidUtf8(text));
    Refresh();
}

void Win32InputDlg::SetFontSize(float pixels) {
    constexpr float kLargest = 512;
    constexpr int kLettersInSeven = 6; // sevenths of a line's height that the letters take up
    field_.style.font.size =
        pixels >= 1 ? std::max(int(std::min(pixels, kLargest)) * kLettersInSeven / 7, 1) : kTextSize;
    Refresh();
}

void Win32InputDlg::Refresh() {
    if (!dialog_.IsOpen()) return;
    TextStyle &style = field_.style;
    // If the game has not set a background color, choose one on which the text is readable.
    style.background = backgroundColor_ != kNoColor ? backgroundColor_ & 0xFFFFFF
                       : IsLight(style.text)        ? theme::kText
                                                    : theme::kField;
    style.selection = IsLight(style.background) ? theme::kPressed : theme::kAccent;

    const InputLayout layout = LayOutInput(rect_, areButtonsHidden_, platform::GetClientSize(parent_).width);
    field_.area = layout.field;
    ok_.area = layout.ok;
    cancel_.area = layout.cancel;
    field_.isFramed = ok_.enabled = cancel_.enabled = !areButtonsHidden_;
    dialog_.PlaceInside(layout.whole);
}

void Win32InputDlg::Show(bool show) {
    if (!parent_) return common::LogError("Win32 Win32InputDlg has not been initialized!");
    if (!show) return End(false);
    if (std::exchange(isShown_, true)) return;
    dialog_.Focus(field_);
    if (Dialog::CanShow() && dialog_.OpenInside(parent_))
        Refresh();
    else
        platform::PostMessage(mailbox_, platform::message::Close);
}

void Win32InputDlg::End(bool isConfirmed) {
    if (!std::exchange(isShown_, false)) return;
    dialog_.Close();
    platform::PostMessage(parent_, WindowMessage::InputFinished, isConfirmed,
                          reinterpret_cast<intptr_t>(new std::string(field_.GetText())));
}

} // namespace kivo::toolkit
