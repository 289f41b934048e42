#include "platform/MessageBox.h"

#include "platform/Debug.h"
#include "platform/WindowTable.h"

#include <SDL.h>

#include <vector>

namespace platform {

namespace {

struct ButtonSet {
    std::vector<MessageBoxAnswer> answers; // from the left
    MessageBoxAnswer leave;                // what closing the box answers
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

// -1 when no box could be shown or it was closed without an answer.
int AskUser(SDL_Window *owner, const std::string &text, const std::string &caption, const ButtonSet &set) {
    std::vector<SDL_MessageBoxButtonData> buttons;
    for (MessageBoxAnswer answer : set.answers) {
        uint32_t flags = answer == set.answers.front() ? SDL_MESSAGEBOX_BUTTON_RETURNKEY_DEFAULT : 0;
        if (answer == set.leave) flags |= SDL_MESSAGEBOX_BUTTON_ESCAPEKEY_DEFAULT;
        buttons.push_back({flags, static_cast<int>(answer), LabelOf(answer)});
    }
    SDL_MessageBoxData box{SDL_MESSAGEBOX_ERROR | SDL_MESSAGEBOX_BUTTONS_LEFT_TO_RIGHT,
                           owner,
                           caption.c_str(),
                           text.c_str(),
                           static_cast<int>(buttons.size()),
                           buttons.data(),
                           nullptr};
    int chosen = -1;
    return SDL_ShowMessageBox(&box, &chosen) == 0 ? chosen : -1;
}

} // namespace

MessageBoxAnswer ShowMessageBox(WindowHandle owner, const std::string &text, const std::string &caption,
                                MessageBoxButtons buttons) {
    const ButtonSet &set = ButtonsOf(buttons);
    const auto *record = detail::FindWindow(owner);
    int chosen = detail::IsHeadless() ? -1 : AskUser(record ? record->sdl : nullptr, text, caption, set);
    if (chosen >= 0) return static_cast<MessageBoxAnswer>(chosen);
    std::string line = caption + ": " + text + " [" + LabelOf(set.leave) + "]\n";
    DebugOutput(line.c_str());
    return set.leave;
}

} // namespace platform
