#pragma once

#include "platform/dialog/Widgets.h"

#include <memory>
#include <vector>

struct SDL_Window;
struct SDL_KeyboardEvent;
union SDL_Event;

namespace platform::dialog {

// A small window of widgets in the middle of the screen. It hears the user whenever the program takes messages, and
// none of that becomes a message. Main thread only.
class Dialog {
public:
    // Whether anybody could see one.
    static bool CanShow();

    Dialog() = default;
    ~Dialog() { Close(); }
    Dialog(const Dialog &) = delete;
    Dialog &operator=(const Dialog &) = delete;

    template <class Kind, class... Arguments>
    Kind &Add(Arguments &&...arguments) {
        return static_cast<Kind &>(
            *widgets_.emplace_back(std::make_unique<Kind>(std::forward<Arguments>(arguments)...)));
    }

    // Without a button in the task bar. The icon may be empty. False when no window can be made.
    bool Open(const std::string &caption, Size size, const CursorFrame &icon = {});
    void Close();
    bool IsOpen() const { return window_; }
    // Shows the widgets as they are now.
    void Paint();
    void Focus(Widget &widget) { focused_ = &widget; }

    // The window manager asks for its end; without a handler the dialog stays.
    std::function<void()> onCloseRequest;
    // The keys of these names, wherever the focus is; but Enter presses a button that has it.
    std::function<void()> onEnter, onEscape;

    // For the layer's own pump: true when the event was a dialog's.
    static bool Offer(const SDL_Event &event);

private:
    void Hear(const SDL_Event &event);
    void HearKey(const SDL_KeyboardEvent &event);
    Widget *FindWidget(int x, int y) const;
    void FocusNext(bool backwards);

    SDL_Window *window_ = nullptr;
    std::vector<std::unique_ptr<Widget>> widgets_;
    Widget *hovered_ = nullptr;
    Widget *pressed_ = nullptr;
    Widget *focused_ = nullptr;
};

} // namespace platform::dialog
