// Usage: webview ADDRESS X Y WIDTH HEIGHT. Shows one web page in a window, for the client's Win32WebBrowser. Ends when
// the user closes the window, or when standard input closes. The browser library is large and may not be installed, so
// it is loaded at run time, and its functions are called by name.

#include "engine/toolkit/dialogs/Win32WebBrowser.h"
#include "platform/Library.h"
#include "platform/Process.h"
#include "platform/Worker.h"

namespace {

using kivo::toolkit::Win32WebBrowser;

platform::Library s_library;

template <class Result = void, class... Arguments>
Result Call(const char *name, Arguments... arguments) {
    void *function = platform::FindSymbol(s_library, name);
    if (!function) platform::EndProcess(Win32WebBrowser::kNoLibrary);
    return reinterpret_cast<Result (*)(Arguments...)>(function)(arguments...);
}

void ExitWhenInputCloses() {
    while (std::getchar() != EOF) {
    }
    platform::EndProcess(0);
}

// Completes an address as a browser's address bar does.
std::string WithScheme(const std::string &address) {
    if (address.starts_with('/')) return "file://" + address;
    const size_t end = address.find_first_of(":/?#");
    const bool hasScheme = end != address.npos && address[end] == ':' && !std::isdigit(uint8_t(address[end + 1]));
    return hasScheme ? address : "http://" + address;
}

} // namespace

int main(int count, char **arguments) {
    if (count != 6) return 2;
    if (!platform::StartDetached(ExitWhenInputCloses)) return 1;
    const char *address = arguments[1];
    const auto number = [&](int index) { return std::atoi(arguments[index]); };
    if (!(s_library = platform::LoadLibrary(Win32WebBrowser::kLibrary))) {
        std::fprintf(stderr, "%s\n", platform::LibraryError().c_str());
        platform::EndProcess(Win32WebBrowser::kNoLibrary);
    }

    Call("gdk_set_allowed_backends", "x11"); // as the game does; only there may a window choose its position
    if (!Call<int>("gtk_init_check", nullptr, nullptr)) platform::EndProcess(1); // our arguments are not GTK's options
    constexpr int kTopLevel = 0;
    void *window = Call<void *>("gtk_window_new", kTopLevel), *page = Call<void *>("webkit_web_view_new");
    Call("gtk_window_set_title", window, address);
    Call("gtk_window_move", window, number(2), number(3));
    Call("gtk_window_set_default_size", window, std::max(number(4), 1), std::max(number(5), 1));
    Call("gtk_container_add", window, page);
    Call<unsigned long>(
        "g_signal_connect_data", window, "destroy", +[] { platform::EndProcess(0); }, nullptr, nullptr, 0);
    // Open links that ask for a new window in this one. Ignore a script's new window that is still empty: it would only
    // clear this page.
    Call<unsigned long>(
        "g_signal_connect_data", page, "create",
        +[](void *page, void *action) {
            void *request = Call<void *>("webkit_navigation_action_get_request", action);
            const std::string_view address = Call<const char *>("webkit_uri_request_get_uri", request);
            if (!address.empty() && address != "about:blank") Call("webkit_web_view_load_request", page, request);
            return static_cast<void *>(nullptr);
        },
        nullptr, nullptr, 0);
    Call("webkit_web_view_load_uri", page, WithScheme(address).c_str());
    Call("gtk_widget_show_all", window);
    Call("gtk_widget_grab_focus", page);
    Call("gtk_main");
}
