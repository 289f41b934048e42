#pragma once

#include "platform/dialog/Widgets.h"

#include <memory>
#include <vector>

struct SDL_Window;
struct SDL_KeyboardEvent;
struct SDL_MouseButtonEvent;
union SDL_Event;

namespace platform {
class OverlayWindow;
}

namespace platform::dialog {

// A small window of widgets. It takes the keyboard when it opens and hears the user whenever the program takes
// messages; none of that becomes a message. It paints only when something has changed. Main thread only.
class Dialog {
public:
    // Whether anybody could see one.
    static bool CanShow();

    Dialog();
    ~Dialog();

    template <class Kind, class... Arguments>
    Kind &Add(Arguments &&...arguments) {
        return static_cast<Kind &>(
            *widgets_.emplace_back(std::make_unique<Kind>(std::forward<Arguments>(arguments)...)));
    }

    // The three ways to open; false when no window can be made.
    // In the middle of its owner's screen and in front of it, without a button in the task bar. The icon may be empty.
    // It is larger where the desktop's own texts are.
    bool Open(const std::string &caption, Size size, const CursorFrame &icon = {}, WindowHandle owner = 0);
    // As a window like any other, which its user may size.
    bool OpenResizable(const std::string &caption, Point frameCorner, Size size);
    // As a part of another window, with which it moves and whose keyboard and mouse it takes. Empty until it is placed.
    bool OpenInside(WindowHandle owner);
    void PlaceInside(const Rect &area); // in the owner's client area

    void Close();
    bool IsOpen() const { return windowId_; }
    // Of a window of its own, which keeps its place and size.
    void SetVisible(bool isVisible);

    // Hears its own user alone until `isOver`. What else the program is to hear comes after that.
    void WaitAlone(const std::function<bool()> &isOver);

    // Shows the widgets as they are now.
    void Paint();
    // Once for all changes that come within a frame of the screen, while messages are taken.
    void PaintSoon() { isStale_ = true; }
    int GetPaintCount() const { return paintCount_; }

    void Focus(Widget &widget) { focused_ = &widget; }
    bool HasFocus(const Widget &widget) const { return focused_ == &widget; }

    // The window manager asks for its end; without a handler the dialog stays.
    std::function<void()> onCloseRequest;
    // The keys of these names, wherever the focus is; but Enter presses a button that has it.
    std::function<void()> onEnter, onEscape;
    std::function<void()> onClickElsewhere; // in the window that it lies in
    std::function<void()> onKeyboardGained;
    std::function<void(Size)> onResize;        // its own, or that of the window that it lies in
    std::function<void(int notchesUp)> onZoom; // the wheel with Ctrl held

    // For the layer's own pump: true when the event was a dialog's. UpdateAll follows the last one.
    static bool Offer(const SDL_Event &event);
    static void UpdateAll();

private:
    bool OpenWindow(const std::string &caption, Point position, Size size, uint32_t flags);
    void Listen(SDL_Window *window);
    void Render(Size size, Point origin);
    bool Hear(const SDL_Event &event);
    void HearWindow(const SDL_Event &event);
    void HearKey(const SDL_KeyboardEvent &event);
    void HearButton(const SDL_MouseButtonEvent &event);
    Widget *FindWidget(Point place) const;
    bool IsUnderMouse() const;
    void FocusNext(bool backwards);
    void Activate(Widget *widget);

    uint32_t windowId_ = 0;        // SDL's number of the window whose events it hears
    SDL_Window *window_ = nullptr; // its own, or else
    std::unique_ptr<OverlayWindow> overlay_;
    Rect inside_;   // of the overlay, as far as the owner reaches
    int scale_ = 1; // the window's pixels for one of its widgets'
    std::vector<uint32_t> pixels_;
    std::optional<Rect> caret_; // as last painted
    bool isStale_ = false;
    uint64_t paintedAt_ = 0; // milliseconds
    int paintCount_ = 0;

    std::vector<std::unique_ptr<Widget>> widgets_; // inside another window, they lie in its coordinates
    Widget *hovered_ = nullptr;
    Widget *pressed_ = nullptr;
    Widget *focused_ = nullptr;
};

} // namespace platform::dialog
