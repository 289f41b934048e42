#include "platform/dialog/Dialog.h"

#include "platform/OverlayWindow.h"
#include "platform/WindowTable.h"

#include <SDL.h>

#include <algorithm>
#include <array>
#include <map>
#include <utility>

namespace platform::dialog {

namespace {

std::map<uint32_t, Dialog *> s_open; // by SDL's ID of the window
uint16_t s_modifiers = 0;            // as of the event being handled

// Whether each held key or button was pressed in a dialog. Its release goes to the same side as its press, even if a
// dialog opens or closes in between.
std::array<bool, SDL_NUM_SCANCODES> s_dialogsKeys;
std::array<bool, 256> s_dialogsButtons;
bool s_isDialogsText = false; // whether the text of the last key press is for a dialog

bool IsForDialog(const SDL_Event &event, bool isAtDialog) {
    switch (event.type) {
    case SDL_KEYDOWN:
        if (!event.key.repeat) s_dialogsKeys[event.key.keysym.scancode] = isAtDialog;
        return s_isDialogsText = isAtDialog || s_dialogsKeys[event.key.keysym.scancode];
    case SDL_TEXTINPUT:
        return std::exchange(s_isDialogsText, false) || isAtDialog;
    case SDL_KEYUP:
        s_isDialogsText = false;
        return std::exchange(s_dialogsKeys[event.key.keysym.scancode], false);
    case SDL_MOUSEBUTTONDOWN:
        return s_dialogsButtons[event.button.button] = isAtDialog;
    case SDL_MOUSEBUTTONUP:
        return std::exchange(s_dialogsButtons[event.button.button], false);
    default:
        return isAtDialog;
    }
}

std::optional<Key> FindKey(const SDL_Keysym &pressed) {
    static constexpr struct {
        SDL_Keycode code;
        uint16_t held; // the first row that fits counts
        Key key;
    } kKeys[] = {
        {SDLK_LEFT, KMOD_CTRL, Key::WordLeft},
        {SDLK_LEFT, 0, Key::Left},
        {SDLK_RIGHT, KMOD_CTRL, Key::WordRight},
        {SDLK_RIGHT, 0, Key::Right},
        {SDLK_UP, 0, Key::Up},
        {SDLK_DOWN, 0, Key::Down},
        {SDLK_PAGEUP, 0, Key::PageUp},
        {SDLK_PAGEDOWN, 0, Key::PageDown},
        {SDLK_HOME, 0, Key::Home},
        {SDLK_END, 0, Key::End},
        {SDLK_BACKSPACE, 0, Key::Backspace},
        {SDLK_a, KMOD_CTRL, Key::SelectAll},
        {SDLK_DELETE, KMOD_SHIFT, Key::Cut},
        {SDLK_DELETE, 0, Key::Delete},
        {SDLK_INSERT, KMOD_CTRL, Key::Copy},
        {SDLK_INSERT, KMOD_SHIFT, Key::Paste},
        {SDLK_c, KMOD_CTRL, Key::Copy},
        {SDLK_x, KMOD_CTRL, Key::Cut},
        {SDLK_v, KMOD_CTRL, Key::Paste},
        {SDLK_z, KMOD_CTRL, Key::Undo},
        {SDLK_y, KMOD_CTRL, Key::Redo},
    };
    for (const auto &row : kKeys)
        if (row.code == pressed.sym && (!row.held || pressed.mod & row.held)) return row.key;
    return {};
}

template <class... Arguments>
void Call(const std::function<void(Arguments...)> &handler, Arguments... arguments) {
    if (handler) handler(arguments...);
}

} // namespace

// --- its window

bool Dialog::CanShow() { return detail::StartVideo() && !detail::IsHeadless(); }

Dialog::Dialog() = default;
Dialog::~Dialog() { Close(); }

void Dialog::Listen(SDL_Window *window) { s_open[windowId_ = SDL_GetWindowID(window)] = this; }

bool Dialog::OpenWindow(const std::string &caption, Point position, Size size, uint32_t flags) {
    Close();
    if (!detail::StartVideo() || detail::IsDisplayLost()) return false;
    SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0"); // otherwise SDL makes its own OpenGL context current
    window_ = SDL_CreateWindow("", position.x, position.y, size.width, size.height, flags | SDL_WINDOW_HIDDEN);
    if (!window_) return false;
    detail::SetProgram(window_);
    detail::SetTitle(window_, caption);
    Listen(window_);
    return true;
}

bool Dialog::Open(const std::string &caption, Size size, const CursorFrame &icon, WindowHandle owner) {
    const auto *record = detail::FindWindow(owner);
    const bool isAlone = record && !record->shown; // the program is still starting, and has no other taskbar button
    const int screen = record ? std::max(SDL_GetWindowDisplayIndex(record->sdl), 0) : 0;
    const int middle = int(SDL_WINDOWPOS_CENTERED_DISPLAY(screen));
    // Some window managers show windows of any other type behind an owner that covers the screen.
    SDL_SetHint(SDL_HINT_X11_WINDOW_TYPE, "_NET_WM_WINDOW_TYPE_DIALOG");
    const bool isOpen = OpenWindow(caption, {middle, middle}, size, isAlone ? 0 : SDL_WINDOW_SKIP_TASKBAR);
    SDL_ResetHint(SDL_HINT_X11_WINDOW_TYPE);
    if (!isOpen) return false;
    SDL_Rect free{};
    SDL_GetDisplayUsableBounds(screen, &free);
    scale_ = std::clamp(std::min(free.w / size.width, free.h / size.height), 1, detail::ReadDesktopScale(window_));
    if (scale_ > 1) {
        SDL_SetWindowSize(window_, size.width * scale_, size.height * scale_);
        SDL_SetWindowPosition(window_, middle, middle);
    }
    if (auto picture = detail::SurfaceOf(icon)) SDL_SetWindowIcon(window_, picture.get());
    if (record && !isAlone) SDL_SetWindowModalFor(window_, record->sdl);
    SetVisible(true);
    return true;
}

bool Dialog::OpenResizable(const std::string &caption, Point frameCorner, Size size) {
    if (!OpenWindow(caption, frameCorner, size, SDL_WINDOW_RESIZABLE)) return false;
    Call(onResize, size);
    SetVisible(true);
    return true;
}

bool Dialog::OpenInside(WindowHandle owner) {
    Close();
    if (!(overlay_ = OverlayWindow::Create(owner, OverlayWindow::Mouse::PassedOn))) return false;
    SDL_Window *window = detail::FindWindow(owner)->sdl;
    Listen(window);
    // Take the focus only from the program's other windows, so that a game behind another program does not come to the
    // front.
    if (SDL_Window *active = SDL_GetKeyboardFocus(); active && active != window) SDL_RaiseWindow(window);
    return true;
}

void Dialog::PlaceInside(const Rect &area) {
    SDL_Window *owner = overlay_ ? SDL_GetWindowFromID(windowId_) : nullptr;
    if (!owner) return;
    Size size;
    SDL_GetWindowSize(owner, &size.width, &size.height);
    const int left = std::clamp(area.left, 0, size.width), top = std::clamp(area.top, 0, size.height);
    inside_ = {left, top, std::clamp(area.right, left, size.width), std::clamp(area.bottom, top, size.height)};
    overlay_->Place({left, top, inside_.right - left, inside_.bottom - top});
    overlay_->SetVisible(true);
    Paint();
}

void Dialog::SetVisible(bool isVisible) {
    if (!window_) return;
    if (!isVisible) return SDL_HideWindow(window_);
    SDL_ShowWindow(window_);
    SDL_RaiseWindow(window_);
    Paint();
}

void Dialog::RunModal(const std::function<bool()> &isOver) {
    constexpr uint32_t kPause = 10; // milliseconds
    std::vector<SDL_Event> others;
    while (!isOver() && !detail::IsDisplayLost()) {
        SDL_Delay(kPause);
        detail::RecoverMissedKeyRelease();
        SDL_PumpEvents();
        SDL_Event event;
        while (SDL_PeepEvents(&event, 1, SDL_GETEVENT, SDL_FIRSTEVENT, SDL_LASTEVENT) > 0) {
            if (!isOver() && event.window.windowID == windowId_ && HandleEvent(event)) continue;
            if (event.type != SDL_MOUSEMOTION) others.push_back(event); // there may be too many of those
            // If the user has clicked a window behind the dialog, give the keyboard focus back to the dialog.
            const bool isTaken = event.type == SDL_WINDOWEVENT && event.window.event == SDL_WINDOWEVENT_FOCUS_GAINED;
            if (isTaken && !isOver()) SDL_RaiseWindow(window_);
        }
        UpdateAll();
    }
    SDL_PeepEvents(others.data(), int(others.size()), SDL_ADDEVENT, SDL_FIRSTEVENT, SDL_LASTEVENT);
}

void Dialog::Close() {
    if (!IsOpen()) return;
    s_open.erase(std::exchange(windowId_, 0));
    if (SDL_Window *window = std::exchange(window_, nullptr); window && !detail::IsDisplayLost())
        SDL_DestroyWindow(window);
    overlay_.reset();
    inside_ = {};
    scale_ = 1;
    pixels_ = {};
    hovered_ = pressed_ = nullptr;
}

// --- painting

void Dialog::Render(Size size, Point origin) {
    pixels_.assign(size_t(size.width) * size_t(size.height), theme::kBackground);
    Canvas canvas(pixels_, size, origin, scale_);
    for (const auto &held : widgets_) {
        const Widget *widget = held.get();
        canvas.SetClip(widget->area);
        widget->Paint(canvas, {widget == hovered_, widget == pressed_, widget == focused_});
    }
    caret_ = focused_ ? focused_->GetCaret() : std::nullopt;
    if (caret_) caret_ = canvas.ToPixels(*caret_);
    ++paintCount_;
}

void Dialog::Paint() {
    isStale_ = false;
    if (overlay_) {
        const Size size{inside_.right - inside_.left, inside_.bottom - inside_.top};
        Render(size, {inside_.left, inside_.top});
        const Area whole{0, 0, size.width, size.height};
        overlay_->Draw({reinterpret_cast<const uint8_t *>(pixels_.data()), size.width * 4}, whole, whole);
        overlay_->Update();
    } else if (SDL_Surface *surface = window_ ? SDL_GetWindowSurface(window_) : nullptr) {
        Render({surface->w, surface->h}, {});
        SDL_ConvertPixels(surface->w, surface->h, SDL_PIXELFORMAT_XRGB8888, pixels_.data(), surface->w * 4,
                          surface->format->format, surface->pixels, surface->pitch);
        SDL_UpdateWindowSurface(window_);
    }
    paintedAt_ = SDL_GetTicks64();
}

bool Dialog::IsUnderMouse() const {
    SDL_Window *window = SDL_GetMouseFocus();
    Point position;
    SDL_GetMouseState(&position.x, &position.y);
    return window && SDL_GetWindowID(window) == windowId_ && (window_ || Contains(inside_, position));
}

void Dialog::UpdateAll() {
    constexpr uint64_t kScreenFrame = 16; // milliseconds
    std::optional<Rect> caret;
    SDL_Window *active = SDL_GetKeyboardFocus();
    bool hasMouse = false;
    for (const auto &[id, dialog] : s_open) {
        hasMouse |= dialog->IsUnderMouse();
        if (dialog->isStale_ && SDL_GetTicks64() - dialog->paintedAt_ >= kScreenFrame) dialog->Paint();
        if (dialog->overlay_) dialog->overlay_->Update();
        if (active && SDL_GetWindowID(active) == id) caret = dialog->caret_;
    }
    detail::ShowDialogCursor(hasMouse);
    detail::SetDialogCaret(caret);
}

// --- the user

Widget *Dialog::FindWidget(Point position) const {
    for (const auto &widget : widgets_)
        if (widget->TakesInput() && Contains(widget->area, position)) return widget.get();
    return nullptr;
}

void Dialog::FocusNext(bool backwards) {
    std::vector<Widget *> stops;
    for (const auto &widget : widgets_)
        if (widget->TakesInput()) stops.push_back(widget.get());
    if (stops.empty()) return;
    if (backwards) std::ranges::reverse(stops);
    const auto now = std::ranges::find(stops, focused_);
    focused_ = now == stops.end() || now + 1 == stops.end() ? stops.front() : now[1];
}

void Dialog::Activate(Widget *widget) {
    Paint();
    if (widget && widget->TakesInput()) widget->Activate();
}

void Dialog::HandleKey(const SDL_KeyboardEvent &event) {
    const std::optional<Key> key = focused_ ? FindKey(event.keysym) : std::nullopt;
    const bool shift = event.keysym.mod & KMOD_SHIFT;
    if (key) {
        event.type == SDL_KEYDOWN ? focused_->OnKey(*key, shift) : focused_->OnKeyUp(*key);
        return Paint();
    }
    if (event.type == SDL_KEYUP || event.repeat) return;
    switch (event.keysym.sym) {
    case SDLK_TAB:
        FocusNext(shift);
        return Paint();
    case SDLK_ESCAPE:
        return Call(onEscape);
    case SDLK_RETURN:
    case SDLK_KP_ENTER:
        if (!onEnter) return;
        return dynamic_cast<Button *>(focused_) ? Activate(focused_) : onEnter();
    case SDLK_SPACE:
        return Activate(focused_);
    }
}

void Dialog::HandleButton(const SDL_MouseButtonEvent &event) {
    const Point position{event.x / scale_, event.y / scale_};
    const bool isLeft = event.button == SDL_BUTTON_LEFT;
    if (event.type == SDL_MOUSEBUTTONDOWN) {
        if (!isLeft || !(pressed_ = hovered_ = FindWidget(position))) return;
        focused_ = pressed_;
        pressed_->OnPress(position, event.clicks);
        Paint();
    } else if (isLeft && pressed_) {
        Widget *widget = std::exchange(pressed_, nullptr);
        Activate(widget == FindWidget(position) ? widget : nullptr);
    } else if (overlay_ && !Contains(inside_, position) && (isLeft || event.button == SDL_BUTTON_RIGHT)) {
        Call(onClickElsewhere);
    }
}

void Dialog::HandleWindowEvent(const SDL_Event &event) {
    switch (event.window.event) {
    case SDL_WINDOWEVENT_CLOSE:
        return Call(onCloseRequest);
    case SDL_WINDOWEVENT_SIZE_CHANGED:
        Call(onResize, Size{event.window.data1, event.window.data2});
        return Paint();
    case SDL_WINDOWEVENT_FOCUS_GAINED:
        Call(onKeyboardGained);
        return Paint();
    case SDL_WINDOWEVENT_EXPOSED:
        return Paint();
    case SDL_WINDOWEVENT_LEAVE:
        if (std::exchange(hovered_, nullptr)) Paint();
        return;
    }
}

// False if the window that the dialog is inside must get the event, too.
bool Dialog::HandleEvent(const SDL_Event &event) {
    switch (event.type) {
    case SDL_WINDOWEVENT: {
        const bool isOwn = window_;
        HandleWindowEvent(event);
        return isOwn;
    }
    case SDL_MOUSEMOTION: {
        const Point position{event.motion.x / scale_, event.motion.y / scale_};
        if (pressed_) {
            pressed_->OnDrag(position);
            Invalidate();
        }
        if (Widget *under = FindWidget(position); under != std::exchange(hovered_, under)) Paint();
        return true;
    }
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
        HandleButton(event.button);
        return true;
    case SDL_MOUSEWHEEL:
        if (s_modifiers & KMOD_CTRL && onZoom)
            onZoom(event.wheel.y);
        else if (hovered_)
            hovered_->OnWheel(event.wheel.y);
        Paint();
        return true;
    case SDL_TEXTINPUT:
    case SDL_TEXTEDITING:
        if (!focused_) return true;
        event.type == SDL_TEXTINPUT ? focused_->OnText(event.text.text)
                                    : focused_->OnComposition(detail::UpdateComposition(event.edit));
        Paint();
        return true;
    case SDL_KEYDOWN:
    case SDL_KEYUP:
        HandleKey(event.key);
        return true;
    default:
        return false;
    }
}

bool Dialog::HandleSdlEvent(const SDL_Event &event) {
    if (event.type == SDL_KEYDOWN || event.type == SDL_KEYUP) s_modifiers = event.key.keysym.mod;
    const auto found = s_open.find(event.window.windowID);
    if (!IsForDialog(event, found != s_open.end())) return false;
    return found == s_open.end() || found->second->HandleEvent(event);
}

} // namespace platform::dialog
