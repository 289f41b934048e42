#include "platform/dialog/Dialog.h"

#include "platform/Desktop.h"
#include "platform/WindowTable.h"

#include <SDL.h>

#include <algorithm>
#include <map>
#include <utility>

namespace platform::dialog {

static std::map<uint32_t, Dialog *> s_open; // by SDL's number of the window

bool Dialog::CanShow() { return detail::StartVideo() && !detail::IsHeadless(); }

bool Dialog::Open(const std::string &caption, Size size, const CursorFrame &icon) {
    Close();
    if (!detail::StartVideo()) return false;
    SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0"); // else SDL makes an OpenGL context of its own current
    window_ = SDL_CreateWindow(caption.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, size.width, size.height,
                               SDL_WINDOW_SKIP_TASKBAR);
    if (!window_) return false;
    s_open[SDL_GetWindowID(window_)] = this;
    if (auto picture = detail::SurfaceOf(icon)) SDL_SetWindowIcon(window_, picture.get());
    Paint();
    return true;
}

void Dialog::Close() {
    if (!window_) return;
    s_open.erase(SDL_GetWindowID(window_));
    SDL_DestroyWindow(std::exchange(window_, nullptr));
}

void Dialog::Paint() {
    SDL_Surface *surface = window_ ? SDL_GetWindowSurface(window_) : nullptr;
    if (!surface) return;
    std::vector<uint32_t> pixels(size_t(surface->w) * size_t(surface->h), theme::kBackground);
    Canvas canvas(pixels, {surface->w, surface->h});
    for (const auto &held : widgets_) {
        const Widget *widget = held.get();
        canvas.SetClip(widget->area);
        widget->Paint(canvas, {widget == hovered_, widget == pressed_, widget == focused_});
    }
    SDL_ConvertPixels(surface->w, surface->h, SDL_PIXELFORMAT_XRGB8888, pixels.data(), surface->w * 4,
                      surface->format->format, surface->pixels, surface->pitch);
    SDL_UpdateWindowSurface(window_);
}

Widget *Dialog::FindWidget(int x, int y) const {
    for (const auto &widget : widgets_) {
        const Rect &area = widget->area;
        if (widget->TakesInput() && x >= area.left && x < area.right && y >= area.top && y < area.bottom)
            return widget.get();
    }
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

void Dialog::HearKey(const SDL_KeyboardEvent &event) {
    static constexpr std::pair<SDL_Keycode, Key> kKeys[] = {
        {SDLK_LEFT, Key::Left},           {SDLK_RIGHT, Key::Right},   {SDLK_UP, Key::Up},
        {SDLK_DOWN, Key::Down},           {SDLK_HOME, Key::Home},     {SDLK_END, Key::End},
        {SDLK_BACKSPACE, Key::Backspace}, {SDLK_DELETE, Key::Delete},
    };
    if (event.keysym.sym == SDLK_TAB) FocusNext(event.keysym.mod & KMOD_SHIFT);
    if (!focused_) return;
    for (const auto &[code, key] : kKeys)
        if (code == event.keysym.sym) focused_->OnKey(key);
    if (event.keysym.sym == SDLK_v && event.keysym.mod & KMOD_CTRL) focused_->OnText(GetClipboardText().value_or(""));
}

void Dialog::Hear(const SDL_Event &event) {
    Widget *activated = nullptr;
    switch (event.type) {
    case SDL_WINDOWEVENT:
        if (event.window.event == SDL_WINDOWEVENT_CLOSE && onCloseRequest) return onCloseRequest();
        if (event.window.event == SDL_WINDOWEVENT_LEAVE) hovered_ = nullptr;
        break;
    case SDL_MOUSEMOTION:
        if (Widget *under = FindWidget(event.motion.x, event.motion.y); under == std::exchange(hovered_, under)) return;
        break;
    case SDL_MOUSEBUTTONDOWN:
        if (event.button.button != SDL_BUTTON_LEFT) return;
        pressed_ = hovered_ = FindWidget(event.button.x, event.button.y);
        if (!pressed_) break;
        focused_ = pressed_;
        pressed_->OnPress({event.button.x, event.button.y}, event.button.clicks);
        break;
    case SDL_MOUSEBUTTONUP:
        if (event.button.button != SDL_BUTTON_LEFT) return;
        if (pressed_ == FindWidget(event.button.x, event.button.y)) activated = pressed_;
        pressed_ = nullptr;
        break;
    case SDL_MOUSEWHEEL:
        if (hovered_) hovered_->OnWheel(event.wheel.y);
        break;
    case SDL_TEXTINPUT:
        if (focused_) focused_->OnText(event.text.text);
        break;
    case SDL_KEYDOWN: {
        const SDL_Keycode key = event.key.repeat ? SDLK_UNKNOWN : event.key.keysym.sym;
        const bool isEnter = onEnter && (key == SDLK_RETURN || key == SDLK_KP_ENTER);
        if (key == SDLK_ESCAPE && onEscape) return onEscape();
        if (isEnter && !dynamic_cast<Button *>(focused_)) return onEnter();
        if (isEnter || key == SDLK_SPACE) activated = focused_;
        HearKey(event.key);
        break;
    }
    default:
        return;
    }
    Paint();
    if (activated && activated->TakesInput()) activated->Activate();
}

bool Dialog::Offer(const SDL_Event &event) {
    const auto found = s_open.find(event.window.windowID);
    if (found == s_open.end()) return false;
    found->second->Hear(event);
    return true;
}

} // namespace platform::dialog
