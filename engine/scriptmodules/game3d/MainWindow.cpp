#include "engine/scriptmodules/game3d/MainWindow.h"

#include "engine/game/IGame.h"
#include "engine/scriptmodules/game3d/Functions.h"
#include "platform/Window.h"

namespace kivo::python::game3d {

namespace {

using client::IClient;
using game::IGame;
using toolkit::KivoWindow;

IClient &Client() { return Service<IClient>::Get(); }

enum class WindowType { FullScreen, Normal };

bool SetWindowSize(int width, int height, int depth, WindowType type, std::optional<int> multiSample,
                   std::optional<bool> verticalSync) {
    const game::RenderSettings &before = Service<IGame>::Get().GetRenderSettings();
    return Service<IGame>::Get().SetResolution({.clientWidth = width,
                                                .clientHeight = height,
                                                .colorDepth = depth,
                                                .windowed = type != WindowType::FullScreen,
                                                .multiSample = multiSample.value_or(before.multiSample),
                                                .verticalSync = verticalSync.value_or(before.verticalSync)});
}

bool SetResolution(int width, int height) {
    if (!Service<KivoWindow>::Get().SetResolution(width, height)) return false;
    game::RenderSettings settings = Service<IGame>::Get().GetRenderSettings();
    settings.clientWidth = width;
    settings.clientHeight = height;
    return Service<IGame>::Get().SetResolution(settings);
}

Ref GetWindowSize() {
    const game::RenderSettings &settings = Service<IGame>::Get().GetRenderSettings();
    return MakeTuple(settings.clientWidth, settings.clientHeight, settings.colorDepth,
                     settings.windowed ? WindowType::Normal : WindowType::FullScreen, settings.multiSample);
}

Ref GetWindowDpi() {
    int x = 96, y = 96;
    Service<IGame>::Get().GetWindowDpi(x, y);
    return MakeTuple(float(x), float(y));
}

void SetWindowTitle(const char *title) { Client().SetWindowTitle(title); }
void SetWindowPos(int x, int y) { Client().SetWindowPos(x, y); }
Ref GetWindowPos() {
    int x = 0, y = 0;
    Client().GetWindowPos(x, y);
    return MakeTuple(x, y);
}

Long GetWindowHandle() { return {Service<KivoWindow>::Get().GetNativeHandle()}; }
// Ignores the number of times: the window flashes until the player activates it.
void FlashWindow(Opt<int, 3>) { platform::FlashWindow(Service<KivoWindow>::Get().GetNativeHandle()); }

// On the desktop, scripts cannot move the mouse pointer. They get its position through game.set_mouse_pos.
void SetCursorPos(int, int) {}
Ref GetCursorPos() { return MakeTuple(0, 0); }

constexpr PyMethodDef kFunctions[] = {
    Function<SetWindowSize>(
        "set_window_size",
        "set_window_size(width, height, depth, window_type, multisample = as before, vsync = as before) -> bool\n"
        "Sets the size of the window in pixels, or full screen. depth is 32. window_type is WINDOW_TYPE_NORMAL or "
        "WINDOW_TYPE_FULLSCREEN, which always has the resolution of the desktop. multisample is the number of samples "
        "for smooth edges. Returns False, and changes nothing, if this is not possible."),
    Function<SetResolution>("set_resolution", "set_resolution(width, height) -> bool\n"
                                              "For hand-held devices. On the desktop, use set_window_size."),
    Function<GetWindowSize>("get_window_size",
                            "get_window_size() -> (width, height, depth, window_type, multisample)\n"
                            "Returns the inner size of the window in pixels, and the other values of set_window_size."),
    Function<&KivoWindow::SetMinMaxSize>(
        "set_window_minmax_size",
        "set_window_minmax_size(min_w, max_w, min_h, max_h)\n"
        "Limits the size to which the player can change the window, in pixels. 0 is no limit."),
    Function<GetWindowDpi>("get_window_dpi", "get_window_dpi() -> (x, y)\n"
                                             "Returns the pixels per inch of the screen. 96 is a usual screen."),
    Function<SetWindowTitle>("set_window_title", "set_window_title(title)\n"
                                                 "Sets the title of the window."),
    Function<&IClient::SetWindowIcon>("set_window_icon", "set_window_icon(icon_path)\n"
                                                         "For hand-held devices."),
    Function<SetWindowPos>("set_window_pos", "set_window_pos(x, y)\n"
                                             "Moves the window. x and y are pixels on the screen."),
    Function<GetWindowPos>("get_window_pos", "get_window_pos() -> (x, y)\n"
                                             "Returns the place of the window on the screen, in pixels."),
    Function<GetWindowHandle>("get_window_handle", "get_window_handle() -> int\n"
                                                   "Returns the number by which the engine knows the window."),
    Function<&IClient::ModifyWindowStyle>("modify_window_style", "modify_window_style(add_style, remove_style)\n"
                                                                 "Has no effect on the desktop."),
    Function<&KivoWindow::GetWindowStyle>(
        "get_window_style", "get_window_style() -> int\n"
                            "Returns bits that describe the window. 0x20000000 is set while it is minimized."),
    Function<&IClient::ShowWindow>("show_window", "show_window(show)\n"
                                                  "Has no effect on the desktop."),
    Function<FlashWindow>("flash_window", "flash_window(count = 3)\n"
                                          "Asks for the player's attention if another program is in front. The count "
                                          "has no effect: the window flashes until the player comes."),
    Function<&IClient::SetSysCursor>("set_sys_cursor", "set_sys_cursor(cursor_file)\n"
                                                       "Shows a .cur or .ani file as the mouse pointer."),
    Function<&IClient::ShowSysMouse>("show_sys_mouse", "show_sys_mouse(show)\n"
                                                       "Shows or hides the mouse pointer over the window."),
    Function<SetCursorPos>("set_cursor_pos", "set_cursor_pos(x, y)\n"
                                             "Has no effect on the desktop."),
    Function<GetCursorPos>(
        "get_cursor_pos",
        "get_cursor_pos() -> (0, 0)\n"
        "Always returns (0, 0) on the desktop. The client passes the place of the mouse to game.set_mouse_pos."),
    // Hand-held devices from here on.
    Function<&IClient::SetFrameInterval>("set_frame_interval", "set_frame_interval(interval)\n"
                                                               "For hand-held devices."),
    Function<&IClient::GetFrameInterval>("get_frame_interval", "get_frame_interval() -> int\n"
                                                               "For hand-held devices."),
    Function<&KivoWindow::GetRotation>("get_rotation", "get_rotation() -> degrees\n"
                                                       "For hand-held devices."),
    Function<&KivoWindow::IsTablet>("is_tablet", "is_tablet() -> bool\n"
                                                 "For hand-held devices."),
    Function<&KivoWindow::SetBrightness>("set_brightness",
                                         "set_brightness(b)\n"
                                         "For hand-held devices. Sets the brightness of the screen, from 0 to 1."),
    Function<&KivoWindow::GetBrightness>("get_brightness", "get_brightness() -> float\n"
                                                           "For hand-held devices."),
    Function<&IClient::SetKeepScreenOn>("set_keep_screen_on", "set_keep_screen_on(flag)\n"
                                                              "For hand-held devices."),
};

} // namespace

FunctionTable WindowFunctions() { return kFunctions; }

} // namespace kivo::python::game3d
