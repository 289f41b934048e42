#include "platform/DisplayLoss.h"

#include "platform/Message.h"
#include "platform/Process.h"
#include "platform/WindowTable.h"
#include "platform/Worker.h"

#include <X11/Xlib.h>

#include <atomic>
#include <cerrno>
#include <chrono>
#include <poll.h>
#include <thread>

namespace platform {

namespace {

std::atomic<void (*)()> s_tell = nullptr;
std::atomic<bool> s_isLost = false;

// The library's own handlers, of the process and of the connection, both end the program.
void OutliveLoss(Display *display) {
    XSetIOErrorHandler([](Display *) { return 0; });
    XSetIOErrorExitHandler(
        display, [](Display *, void *) {}, nullptr);
}

// `wait`: in milliseconds; -1 until it is.
bool IsClosed(Display *display, int wait) {
    pollfd connection{.fd = ConnectionNumber(display), .events = POLLRDHUP, .revents = 0};
    int count;
    do count = poll(&connection, 1, wait);
    while (count < 0 && errno == EINTR);
    return count > 0;
}

void EndWithDisplay() {
    constexpr std::chrono::milliseconds longestFrame(4500), longestEnd(10'000);
    s_isLost = true;
    if (const auto tell = s_tell.load()) tell();
    PostQuitMessage(0);
    std::this_thread::sleep_for(longestFrame);
    if (!detail::IsQuitWaiting()) std::this_thread::sleep_for(longestEnd); // it may be saving what its user has done
    EndProcess(1);
}

} // namespace

void OnDisplayLoss(void (*tell)()) { s_tell = tell; }

Display *detail::OpenConnection() {
    Display *display = XOpenDisplay(nullptr);
    if (display) OutliveLoss(display);
    return display;
}

bool detail::IsConnected(Display *display) { return !IsClosed(display, 0); }

bool detail::IsDisplayLost() { return s_isLost; }

void detail::WatchConnection(Display *display) {
    OutliveLoss(display);
    static const bool isWatched = StartAlone([display] {
        if (IsClosed(display, -1)) EndWithDisplay();
    });
    static_cast<void>(isWatched); // without a thread to spare the program runs all the same
}

} // namespace platform
