#include "platform/MessageBox.h"

#include "platform/Debug.h"
#include "platform/Utf8.h"
#include "platform/WindowTable.h"
#include "platform/dialog/Dialog.h"

#include <SDL.h>

#include <algorithm>
#include <atomic>
#include <csignal>
#include <new>
#include <pthread.h>
#include <sstream>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <unistd.h>
#include <utility>
#include <vector>

namespace platform {

namespace {

// Without an owner, SDL shows the box in a forked copy of this process, and waits for that. Both processes share this.
struct Box {
    std::atomic<pid_t> process = 0; // of the copy; 0 when no box is open
    std::atomic<bool> isTerminating = false;
};
Box &s_box =
    *new (mmap(nullptr, sizeof(Box), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0)) Box; // never unmapped
thread_local bool t_opens = false;

// Runs in the copy. Makes the system end it together with the original process.
void OnFork() {
    if (!t_opens) return;
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    s_box.process = getpid();
    if (s_box.isTerminating) _exit(1);
}

struct ButtonSet {
    std::vector<MessageBoxAnswer> answers; // from the left
    MessageBoxAnswer leave;                // the answer if the user closes the box
};

const ButtonSet &ButtonsOf(MessageBoxButtons buttons) {
    using enum MessageBoxAnswer;
    static const ButtonSet sets[] = {
        {{Ok}, Ok},      {{Ok, Cancel}, Cancel},    {{Abort, Retry, Ignore}, Abort}, {{Yes, No, Cancel}, Cancel},
        {{Yes, No}, No}, {{Retry, Cancel}, Cancel},
    };
    auto index = static_cast<size_t>(buttons);
    return sets[index < std::size(sets) ? index : 0];
}

const char *LabelOf(MessageBoxAnswer answer) {
    static constexpr const char *labels[] = {"OK", "Cancel", "Abort", "Retry", "Ignore", "Yes", "No"};
    return labels[static_cast<size_t>(answer)];
}

// Wraps long lines and cuts off long texts. Otherwise the box would grow with the text, and its buttons could end up
// off screen.
std::string FitIntoBox(std::string_view text) {
    constexpr size_t kMaxColumns = 80, kMaxLines = 32;
    constexpr char32_t kFirstWide = 0x1100; // East Asian letters, which take two columns, begin here
    std::string fitted;
    size_t column = 0, lines = 1;
    size_t blank = std::string::npos, columnBehindBlank = 0; // position of the last space in this line
    const auto endLine = [&](size_t nextColumn) {
        column = nextColumn;
        blank = std::string::npos;
        ++lines;
    };
    while (!text.empty()) {
        const std::string_view before = text;
        const char32_t character = TakeUtf8Character(text);
        const size_t width = character >= kFirstWide ? 2 : 1;
        if (column + width > kMaxColumns && character != '\n') {
            if (blank == std::string::npos) {
                fitted += '\n';
                endLine(0);
            } else {
                fitted[blank] = '\n';
                endLine(column - columnBehindBlank);
            }
        }
        if (lines > kMaxLines) return fitted.substr(0, fitted.rfind('\n')) + "\n...";
        fitted += before.substr(0, before.size() - text.size());
        if (character == '\n') {
            endLine(0);
            continue;
        }
        column += width;
        if (character == ' ') {
            blank = fitted.size() - 1;
            columnBehindBlank = column;
        }
    }
    return fitted;
}

// Returns the answer, or -1 if there is none.
int AskInDialog(WindowHandle owner, const std::string &text, const std::string &caption, const ButtonSet &set) {
    using namespace dialog;
    constexpr int kMargin = 20, kGap = 8, kRowHeight = 18, kMinWidth = 240; // pixels
    constexpr Size kButton{90, 30};
    SDL_Window *const active = SDL_GetKeyboardFocus();
    Dialog box;
    const int buttonsWidth = int(set.answers.size()) * (kButton.width + kGap) - kGap;
    int width = std::max(buttonsWidth, kMinWidth), y = kMargin;
    std::istringstream lines(FitIntoBox(text));
    for (std::string line; std::getline(lines, line); y += kRowHeight) {
        const int length = Canvas::MeasureText(line) + 1;
        width = std::max(width, length);
        box.Add<Label>(Rect{kMargin, y, kMargin + length, y + kRowHeight}, line);
    }
    y += kMargin;
    int chosen = -1;
    for (int x = kMargin + width - buttonsWidth; const MessageBoxAnswer answer : set.answers) {
        auto &button = box.Add<Button>(Rect{x, y, x + kButton.width, y + kButton.height}, LabelOf(answer),
                                       [&chosen, answer] { chosen = static_cast<int>(answer); });
        if (answer == set.answers.front()) {
            box.Focus(button);
            box.onEnter = button.action;
        }
        if (answer == set.leave) box.onEscape = box.onCloseRequest = button.action;
        x += kButton.width + kGap;
    }
    if (box.Open(caption, {width + 2 * kMargin, y + kButton.height + kMargin}, {}, owner))
        box.RunModal([&] { return chosen >= 0 || s_box.isTerminating; });
    // Some window managers do not give the keyboard focus back, and without one nobody does.
    if (chosen >= 0 && SDL_GetKeyboardFocus())
        SDL_SetWindowInputFocus(active ? active : detail::FindWindow(owner)->sdl);
    return chosen;
}

// False when no box could be shown.
bool ShowSdlMessageBox(const std::string &text, const std::string &caption) {
    static const int isReady = pthread_atfork(nullptr, nullptr, OnFork);
    t_opens = isReady == 0;
    const int result =
        SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_ERROR, caption.c_str(), FitIntoBox(text).c_str(), nullptr);
    t_opens = false;
    s_box.process = 0;
    return result == 0;
}

} // namespace

void detail::CloseMessageBoxes() {
    s_box.isTerminating = true;
    if (const pid_t box = s_box.process) kill(box, SIGKILL);
}

MessageBoxAnswer ShowMessageBox(WindowHandle owner, const std::string &text, const std::string &caption,
                                MessageBoxButtons buttons) {
    const ButtonSet &set = ButtonsOf(buttons);
    const auto *record = detail::FindWindow(owner);
    const bool canAsk = !detail::IsHeadless() && !s_box.isTerminating;
    if (record) detail::PumpEvents();
    if (canAsk && !record && ShowSdlMessageBox(text, caption)) return set.leave;
    const int chosen = canAsk && record ? AskInDialog(owner, text, caption, set) : -1;
    if (record) detail::PumpEvents(true);
    if (chosen >= 0) return static_cast<MessageBoxAnswer>(chosen);
    std::string line = caption + ": " + text + " [" + LabelOf(set.leave) + "]\n";
    DebugOutput(line.c_str());
    return set.leave;
}

} // namespace platform
