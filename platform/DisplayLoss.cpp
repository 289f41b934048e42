#include "platform/DisplayLoss.h"

#include "platform/Debug.h"
#include "platform/Message.h"
#include "platform/Process.h"
#include "platform/WindowTable.h"
#include "platform/Worker.h"

#include <X11/Xlib.h>

#include <atomic>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <future>
#include <memory>
#include <poll.h>
#include <string>
#include <thread>
#include <unistd.h>
#include <utility>

namespace platform {

namespace {

std::atomic<void (*)()> s_onDisplayLoss = nullptr;
std::atomic<bool> s_isLost = false;

std::atomic<bool> s_isVideoStarting = false;
// On a thread that opens a connection for another thread: the result that the other thread is waiting for.
thread_local std::promise<Display *> *t_opening = nullptr;

// Xlib calls this if a connection breaks, and ends the program when it returns, unless the connection has an exit
// handler of its own (see DisableExitOnConnectionError). A connection cannot have one while it is being opened.
int OnConnectionError(Display *) {
    if (t_opening) {
        t_opening->set_value(nullptr);
        for (;;) pause();
    }
    if (s_isVideoStarting) EndProcess(0); // SDL's connection; the program has not begun yet
    return 0;
}

// Call before opening the first connection: if one broke while it is being opened, SIGPIPE would end the program.
void InstallConnectionErrorHandler() {
    std::signal(SIGPIPE, SIG_IGN);
    XSetIOErrorHandler(OnConnectionError);
}

// By default, Xlib ends the program if a request fails. SDL asks for the positions of window frames, and the window
// manager may destroy a frame at any time.
int OnRequestError(Display *display, XErrorEvent *error) {
    char reason[128];
    XGetErrorText(display, error->error_code, reason, sizeof reason);
    DebugOutput(std::string("A request to the display has failed: ") + reason + "\n");
    return 0;
}

void DisableExitOnConnectionError(Display *display) {
    XSetIOErrorExitHandler(
        display, [](Display *, void *) {}, nullptr);
}

// Waits up to `wait` milliseconds, or without limit if `wait` is -1.
bool IsClosed(Display *display, int wait) {
    pollfd connection{.fd = ConnectionNumber(display), .events = POLLRDHUP, .revents = 0};
    int count;
    do count = poll(&connection, 1, wait);
    while (count < 0 && errno == EINTR);
    return count > 0;
}

void ExitAfterDisplayLoss() {
    constexpr std::chrono::milliseconds longestFrame(4500), longestEnd(10'000);
    s_isLost = true;
    if (const auto callback = s_onDisplayLoss.load()) callback();
    PostQuitMessage(0);
    std::this_thread::sleep_for(longestFrame);
    if (!detail::HasStartedMessageLoop()) EndProcess(0);                    // still starting, so the user loses nothing
    if (detail::HasReceivedQuit()) std::this_thread::sleep_for(longestEnd); // it may be saving the user's work
    EndProcess(1);
}

} // namespace

void OnDisplayLoss(void (*callback)()) { s_onDisplayLoss = callback; }

Display *detail::OpenConnection() {
    InstallConnectionErrorHandler();
    const auto opening = std::make_shared<std::promise<Display *>>();
    const bool isStarted = StartDetached([opening] {
        t_opening = opening.get();
        Display *display = XOpenDisplay(nullptr);
        if (display) DisableExitOnConnectionError(display);
        std::exchange(t_opening, nullptr)->set_value(display);
    });
    return isStarted ? opening->get_future().get() : nullptr;
}

void detail::PrepareDisplayConnection() {
    InstallConnectionErrorHandler();
    XSetErrorHandler(OnRequestError);
    s_isVideoStarting = true;
}

bool detail::IsConnected(Display *display) { return !IsClosed(display, 0); }

bool detail::IsDisplayLost() { return s_isLost; }

void detail::WatchConnection(Display *display) {
    DisableExitOnConnectionError(display);
    s_isVideoStarting = false;
    static const bool isWatched = StartDetached([display] {
        if (IsClosed(display, -1)) ExitAfterDisplayLoss();
    });
    static_cast<void>(isWatched); // if there is no thread for it, the program runs without the watch
}

} // namespace platform
