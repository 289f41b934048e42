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

// A small window with widgets. It takes the keyboard focus when it opens, and handles its events whenever the program
// takes messages; they do not become messages. It paints only if something has changed. Main thread only.
class Dialog {
public:
    // Whether there is a display on which the user can see a dialog.
    static bool CanShow();

    Dialog();
    ~Dialog();

    template <class Kind, class... Arguments>
    Kind &Add(Arguments &&...arguments) {
        return static_cast<Kind &>(
            *widgets_.emplace_back(std::make_unique<Kind>(std::forward<Arguments>(arguments)...)));
    }

    // There are three ways to open a dialog. They return false if the window cannot be created.
    //
    // This one shows it in the middle of its owner's screen and in front of its owner, without a button in the taskbar.
    // The icon may be empty. The dialog is larger if the desktop's own text is.
    bool Open(const std::string &caption, Size size, const CursorFrame &icon = {}, WindowHandle owner = 0);
    // Opens it as a normal window, which the user may resize.
    bool OpenResizable(const std::string &caption, Point frameCorner, Size size);
    // Opens it as a part of another window. It moves with that window, and takes its keyboard and mouse. Empty until
    // PlaceInside is called.
    bool OpenInside(WindowHandle owner);
    void PlaceInside(const Rect &area); // in the owner's client area

    void Close();
    bool IsOpen() const { return windowId_; }
    // Only for a dialog with a window of its own. The window keeps its position and size.
    void SetVisible(bool isVisible);

    // Handles only the dialog's own events until `isOver` returns true. Other events are kept for the program, and
    // handled after that.
    void RunModal(const std::function<bool()> &isOver);

    // Shows the widgets as they are now.
    void Paint();
    // Paints once for all changes within a frame of the screen, but only while the program takes messages.
    void Invalidate() { isStale_ = true; }
    int GetPaintCount() const { return paintCount_; }

    void Focus(Widget &widget) { focused_ = &widget; }
    bool HasFocus(const Widget &widget) const { return focused_ == &widget; }

    // Called if the window manager asks the dialog to close. Without a handler, the dialog stays open.
    std::function<void()> onCloseRequest;
    // Called for the keys Enter and Escape, whichever widget has the focus. But if a button has it, Enter presses the
    // button.
    std::function<void()> onEnter, onEscape;
    std::function<void()> onClickElsewhere; // in the owner's window, but outside the dialog
    std::function<void()> onKeyboardGained;
    std::function<void(Size)> onResize;        // new size of its own window, or of the owner's
    std::function<void(int notchesUp)> onZoom; // the wheel with Ctrl held

    // For PumpEvents only. HandleSdlEvent returns true if the event was for a dialog. Call UpdateAll after the last
    // event.
    static bool HandleSdlEvent(const SDL_Event &event);
    static void UpdateAll();

private:
    bool OpenWindow(const std::string &caption, Point position, Size size, uint32_t flags);
    void Listen(SDL_Window *window);
    void Render(Size size, Point origin);
    bool HandleEvent(const SDL_Event &event);
    void HandleWindowEvent(const SDL_Event &event);
    void HandleKey(const SDL_KeyboardEvent &event);
    void HandleButton(const SDL_MouseButtonEvent &event);
    Widget *FindWidget(Point position) const;
    bool IsUnderMouse() const;
    void FocusNext(bool backwards);
    void Activate(Widget *widget);

    uint32_t windowId_ = 0;        // SDL's ID of the window whose events it gets
    SDL_Window *window_ = nullptr; // its own window; null if it has an overlay
    std::unique_ptr<OverlayWindow> overlay_;
    Rect inside_;   // area of the overlay, clipped to the owner's window
    int scale_ = 1; // pixels of the window per pixel of a widget
    std::vector<uint32_t> pixels_;
    std::optional<Rect> caret_; // as last painted
    bool isStale_ = false;
    uint64_t paintedAt_ = 0; // milliseconds
    int paintCount_ = 0;

    std::vector<std::unique_ptr<Widget>> widgets_; // inside another window, they use its coordinates
    Widget *hovered_ = nullptr;
    Widget *pressed_ = nullptr;
    Widget *focused_ = nullptr;
};

} // namespace platform::dialog
