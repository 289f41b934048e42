#include "platform/Window.h"

#include "platform/Debug.h"
#include "platform/WindowTable.h"

#include <SDL.h>
#include <SDL_syswm.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <map>
#include <string_view>

namespace platform {

namespace {

std::map<std::string, WindowClass> s_classes;
std::map<WindowHandle, detail::WindowRecord> s_windows;

// Stands for "no limit", because SDL cannot remove a limit once there is one.
constexpr int kNoMaximum = 32767;

void Report(const char *what) {
    std::string line = std::string(what) + ": " + SDL_GetError() + "\n";
    DebugOutput(line.c_str());
}

std::string Environment(const char *name) {
    const char *value = std::getenv(name);
    return value ? value : "";
}

// Whether windows are opened on an X server, which every Linux desktop has, or off screen.
bool WantsScreen() {
    std::string driver = Environment("SDL_VIDEODRIVER");
    return !Environment("DISPLAY").empty() && driver != "offscreen" && driver != "dummy";
}

uint32_t SdlFlags(uint32_t windowStyle) {
    uint32_t flags = SDL_WINDOW_HIDDEN;
    if (windowStyle & style::SizingFrame) flags |= SDL_WINDOW_RESIZABLE;
    if (!(windowStyle & style::Caption)) flags |= SDL_WINDOW_BORDERLESS;
    return flags;
}

SDL_Window *OpenSdlWindow(const std::string &title, uint32_t windowStyle, const Rect &client) {
    int width = std::max(client.right - client.left, 1);
    int height = std::max(client.bottom - client.top, 1);
    SDL_Window *window = SDL_CreateWindow("", client.left, client.top, width, height, SdlFlags(windowStyle));
    if (!window) return nullptr;
    detail::SetProgram(window);
    detail::SetTitle(window, title);
    detail::SetBlackBackground(window);
    return window;
}

// SDL grabs the mouse while a button is pressed, to follow a drag beyond the window. X then stops reporting the fingers
// on a touch screen. SDL would wait forever for their release, and would not turn any later touch into the left button.
// So do not grab the mouse while a finger touches the screen.
int DisableMouseCaptureDuringTouch(void *, SDL_Event *event) {
    static int s_fingers = 0;
    if (event->type != SDL_FINGERDOWN && event->type != SDL_FINGERUP) return 0;
    s_fingers = std::max(s_fingers + (event->type == SDL_FINGERDOWN ? 1 : -1), 0);
    s_fingers ? SDL_SetHint(SDL_HINT_MOUSE_AUTO_CAPTURE, "0") : SDL_ResetHint(SDL_HINT_MOUSE_AUTO_CAPTURE);
    return 0;
}

bool SendCreateMessages(WindowHandle window) {
    return SendMessage(window, message::BeforeCreate) != 0 && SendMessage(window, message::Create) != -1;
}

void ShowFirstTime(detail::WindowRecord &record) {
    record.shown = true;
    record.reportedPosition = detail::ReadPosition(record);
    record.reportedSize = GetClientSize(record.handle);
    record.reportedKind = SizeKind::Restored;
    WindowHandle window = record.handle;
    auto size = PackWords(record.reportedSize.width, record.reportedSize.height);
    auto position = PackWords(record.reportedPosition.x, record.reportedPosition.y);
    SendMessage(window, message::Size, static_cast<uintptr_t>(SizeKind::Restored), size);
    SendMessage(window, message::Move, 0, position);
}

void RunSystemCommand(WindowHandle window, uintptr_t command) {
    switch (command & 0xFFF0) { // the low four bits tell the edge of a sizing command
    case 0xF020:
        ShowWindow(window, ShowCommand::Minimize);
        break;
    case 0xF030:
        ShowWindow(window, ShowCommand::Maximize);
        break;
    case 0xF060:
        SendMessage(window, message::Close);
        break;
    case 0xF120:
        ShowWindow(window, ShowCommand::Restore);
        break;
    }
}

} // namespace

namespace detail {

WindowRecord *FindWindow(WindowHandle window) {
    auto it = s_windows.find(window);
    return it == s_windows.end() ? nullptr : &it->second;
}

WindowRecord *FindWindowById(uint32_t sdlId) {
    for (auto &[handle, record] : s_windows)
        if (SDL_GetWindowID(record.sdl) == sdlId) return &record;
    return nullptr;
}

bool IsNativeWindow(unsigned long window) {
    return std::ranges::any_of(s_windows, [window](const auto &entry) {
        SDL_SysWMinfo info;
        SDL_VERSION(&info.version);
        return SDL_GetWindowWMInfo(entry.second.sdl, &info) && info.info.x11.window == window;
    });
}

Point ReadPosition(const WindowRecord &record) {
    Point position;
    SDL_GetWindowPosition(record.sdl, &position.x, &position.y);
    return position;
}

bool IsHeadless() {
    const char *current = SDL_GetCurrentVideoDriver();
    return current ? std::string_view(current) != "x11" : !WantsScreen();
}

bool StartVideo() {
    if (SDL_WasInit(SDL_INIT_VIDEO)) return true;
    SDL_SetHint(SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0");          // SDL_QUIT then means a signal to end
    SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0"); // leaves the desktop's effects on
    SDL_SetHint(SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1"); // the click that activates a window is also a normal click
    setenv("SDL_VIDEO_X11_NODIRECTCOLOR", "1", 0);       // drivers may have no OpenGL for it
    if (WantsScreen()) detail::PrepareDisplayConnection();
    for (const char *driver : {"x11", "offscreen"}) {
        if (driver == std::string_view("x11") && !WantsScreen()) continue;
        SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, driver, SDL_HINT_OVERRIDE);
        if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) continue;
        SDL_SetEventFilter(detail::FilterEvent, nullptr);
        SDL_EventState(SDL_SYSWMEVENT, SDL_ENABLE);
        // Called at once, because a press may follow the finger.
        SDL_AddEventWatch(DisableMouseCaptureDuringTouch, nullptr);
        detail::InstallTerminationHandlers();
        return true;
    }
    Report("No video");
    return false;
}

} // namespace detail

bool RegisterWindowClass(const WindowClass &windowClass) {
    return s_classes.emplace(windowClass.name, windowClass).second;
}

bool UnregisterWindowClass(const std::string &name) {
    for (const auto &[handle, record] : s_windows)
        if (record.className == name) return false;
    return s_classes.erase(name) != 0;
}

WindowHandle CreateWindow(const std::string &className, const std::string &title, uint32_t windowStyle,
                          const Rect &client) {
    auto windowClass = s_classes.find(className);
    if (windowClass == s_classes.end() || !detail::StartVideo()) return 0;
    SDL_Window *sdl = OpenSdlWindow(title, windowStyle, client);
    if (!sdl) {
        Report("No window");
        return 0;
    }
    if (auto icon = detail::SurfaceOf(windowClass->second.icon)) SDL_SetWindowIcon(sdl, icon.get());
    WindowHandle handle = detail::NewWindowHandle();
    s_windows[handle] = {.handle = handle,
                         .sdl = sdl,
                         .className = className,
                         .procedure = windowClass->second.procedure,
                         .classCursor = windowClass->second.cursor,
                         .style = windowStyle};
    s_windows[handle].drawable->store(GetClientSize(handle));
    if (_XDisplay *display = detail::GetNativeWindow(s_windows[handle]).display) detail::WatchConnection(display);
    if (!SendCreateMessages(handle)) {
        DestroyWindow(handle);
        return 0;
    }
    UpdateSizeLimits(handle);
    if (windowStyle & style::Visible) ShowWindow(handle, ShowCommand::Show);
    if (windowStyle & style::Minimize) ShowWindow(handle, ShowCommand::Minimize);
    if (windowStyle & style::Maximize) ShowWindow(handle, ShowCommand::Maximize);
    return IsWindow(handle) ? handle : 0;
}

bool DestroyWindow(WindowHandle window) {
    if (!IsWindow(window)) return false;
    SendMessage(window, message::Destroy);
    auto record = s_windows.extract(window); // the window procedure may have destroyed it already
    if (!record) return true;
    record.mapped().drawable->store({});
    if (!detail::IsDisplayLost()) SDL_DestroyWindow(record.mapped().sdl);
    return true;
}

bool IsWindow(WindowHandle window) { return s_windows.contains(window); }

intptr_t DefaultWindowProc(WindowHandle window, uint32_t id, uintptr_t wParam, intptr_t lParam) {
    const auto *record = detail::FindWindow(window);
    if (!record) return 0;
    switch (id) {
    case message::BeforeCreate:
        return 1;
    case message::Close:
        DestroyWindow(window);
        return 0;
    case message::SysCommand:
        RunSystemCommand(window, wParam);
        return 0;
    case message::SetCursor:
        if (LowWord(lParam) == hitClient && record->classCursor) SetCursor(record->classCursor);
        return 0;
    default:
        return 0;
    }
}

void ShowWindow(WindowHandle window, ShowCommand command) {
    auto *record = detail::FindWindow(window);
    if (!record || detail::IsDisplayLost()) return;
    switch (command) {
    case ShowCommand::Hide:
        SDL_HideWindow(record->sdl);
        return;
    case ShowCommand::Show:
        record->shown ? SDL_ShowWindow(record->sdl) : detail::ShowInPlace(record->sdl);
        break;
    case ShowCommand::Minimize:
        SDL_MinimizeWindow(record->sdl);
        break;
    case ShowCommand::Maximize:
        SDL_MaximizeWindow(record->sdl);
        break;
    case ShowCommand::Restore:
        SDL_RestoreWindow(record->sdl);
        break;
    }
    if (!record->shown) ShowFirstTime(*record);
}

bool SetWindowTitle(WindowHandle window, const std::string &title) {
    const auto *record = detail::FindWindow(window);
    if (record) detail::SetTitle(record->sdl, title);
    return record != nullptr;
}

std::string GetWindowTitle(WindowHandle window) {
    const auto *record = detail::FindWindow(window);
    return record ? SDL_GetWindowTitle(record->sdl) : "";
}

bool MoveWindow(WindowHandle window, Point position) {
    auto *record = detail::FindWindow(window);
    if (!record) return false;
    SDL_SetWindowPosition(record->sdl, position.x, position.y);
    detail::PostPosition(*record);
    return true;
}

bool ResizeWindow(WindowHandle window, Size size) {
    auto *record = detail::FindWindow(window);
    if (!record || size.width <= 0 || size.height <= 0) return false;
    // Window managers do not resize a maximized window.
    if (size != GetClientSize(window))
        detail::RemoveWindowStates(record->sdl, "_NET_WM_STATE_MAXIMIZED_VERT", "_NET_WM_STATE_MAXIMIZED_HORZ");
    SDL_SetWindowSize(record->sdl, size.width, size.height);
    detail::WatchSize(*record);
    detail::PostSize(*record);
    return true;
}

void FlashWindow(WindowHandle window) {
    if (auto *record = detail::FindWindow(window)) SDL_FlashWindow(record->sdl, SDL_FLASH_UNTIL_FOCUSED);
}

bool SetFullScreen(WindowHandle window, bool on) {
    auto *record = detail::FindWindow(window);
    if (!record || SDL_SetWindowFullscreen(record->sdl, on ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0) != 0) return false;
    if (!on && SDL_GetWindowFlags(record->sdl) & SDL_WINDOW_MINIMIZED)
        detail::RemoveWindowStates(record->sdl, "_NET_WM_STATE_FULLSCREEN");
    detail::PostPosition(*record);
    detail::PostSize(*record);
    return true;
}

void UpdateSizeLimits(WindowHandle window) {
    SizeLimits limits;
    SendMessage(window, message::GetSizeLimits, 0, reinterpret_cast<intptr_t>(&limits));
    const auto *record = detail::FindWindow(window);
    if (!record) return;
    auto orNone = [](int limit, int none) { return limit > 0 ? limit : none; };
    SDL_SetWindowMaximumSize(record->sdl, kNoMaximum, kNoMaximum); // or a minimum above the old maximum is refused
    SDL_SetWindowMinimumSize(record->sdl, orNone(limits.minWidth, 1), orNone(limits.minHeight, 1));
    SDL_SetWindowMaximumSize(record->sdl, orNone(limits.maxWidth, kNoMaximum), orNone(limits.maxHeight, kNoMaximum));
}

Size GetClientSize(WindowHandle window) {
    Size size;
    if (const auto *record = detail::FindWindow(window)) SDL_GetWindowSize(record->sdl, &size.width, &size.height);
    return size;
}

Rect GetClientRect(WindowHandle window) {
    const auto *record = detail::FindWindow(window);
    if (!record) return {};
    Point origin = detail::ReadPosition(*record);
    Size size = GetClientSize(window);
    return {origin.x, origin.y, origin.x + size.width, origin.y + size.height};
}

uint32_t GetWindowStyle(WindowHandle window) {
    const auto *record = detail::FindWindow(window);
    if (!record) return 0;
    uint32_t changing = style::Visible | style::Minimize | style::Maximize;
    uint32_t flags = SDL_GetWindowFlags(record->sdl);
    uint32_t now = record->style & ~changing;
    if (flags & SDL_WINDOW_SHOWN) now |= style::Visible;
    if (flags & SDL_WINDOW_MINIMIZED) now |= style::Minimize;
    if (flags & SDL_WINDOW_MAXIMIZED) now |= style::Maximize;
    return now;
}

WindowHandle GetActiveWindow() {
    SDL_Window *focus = SDL_GetKeyboardFocus();
    const auto *record = focus ? detail::FindWindowById(SDL_GetWindowID(focus)) : nullptr;
    return record ? record->handle : 0;
}

Size GetScreenSize() {
    SDL_DisplayMode mode{};
    if (detail::StartVideo()) SDL_GetDesktopDisplayMode(0, &mode);
    return {mode.w, mode.h};
}

Point CenterOnScreen(Size size) {
    SDL_Rect screen{};
    if (detail::StartVideo()) SDL_GetDisplayBounds(0, &screen);
    return {screen.x + (screen.w - size.width) / 2, screen.y + (screen.h - size.height) / 2};
}

Size GetWindowDpi(WindowHandle window) {
    float across = 0, down = 0;
    const auto *record = detail::FindWindow(window);
    const bool isKnown =
        record && SDL_GetDisplayDPI(SDL_GetWindowDisplayIndex(record->sdl), nullptr, &across, &down) == 0;
    if (!isKnown || across < 1 || down < 1) return {96, 96}; // the usual value, if the screen reports none
    return {static_cast<int>(std::lround(across)), static_cast<int>(std::lround(down))};
}

} // namespace platform
