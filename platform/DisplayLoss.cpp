#include "platform/DisplayLoss.h"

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
#include <thread>
#include <unistd.h>
#include <utility>

namespace platform {

namespace {

std::atomic<void (*)()> s_tell = nullptr;
std::atomic<bool> s_isLost = false;

std::atomic<bool> s_isVideoStarting = false;
// What a thread waits for that has asked this one for a connection.
thread_local std::promise<Display *> *t_opening = nullptr;

// The library ends the program with a connection that breaks: once this has returned, and unless the connection has a
// handler of its own. It cannot have one while it is being opened.
int OnBreak(Display *) {
    if (t_opening) {
        t_opening->set_value(nullptr);
        for (;;) pause();
    }
    if (s_isVideoStarting) EndProcess(0); // SDL's connection, and nothing has begun yet
    return 0;
}

// Before the first connection: one that breaks while it is made would end the program by a signal.
void HearOfBreaks() {
    std::signal(SIGPIPE, SIG_IGN);
    XSetIOErrorHandler(OnBreak);
}

void OutliveLoss(Display *display) {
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
    if (!detail::HasTakenMessages()) EndProcess(0); // it still starts, and its user has done nothing yet
    if (detail::HasHeardQuit()) std::this_thread::sleep_for(longestEnd); // it may be saving what its user has done
    EndProcess(1);
}

} // namespace

void OnDisplayLoss(void (*tell)()) { s_tell = tell; }

Display *detail::OpenConnection() {
    HearOfBreaks();
    const auto opening = std::make_shared<std::promise<Display *>>();
    const bool isStarted = StartAlone([opening] {
        t_opening = opening.get();
        Display *display = XOpenDisplay(nullptr);
        if (display) OutliveLoss(display);
        std::exchange(t_opening, nullptr)->set_value(display);
    });
    return isStarted ? opening->get_future().get() : nullptr;
}

void detail::StartWithDisplay() {
    HearOfBreaks();
    s_isVideoStarting = true;
}

bool detail::IsConnected(Display *display) { return !IsClosed(display, 0); }

bool detail::IsDisplayLost() { return s_isLost; }

void detail::WatchConnection(Display *display) {
    OutliveLoss(display);
    s_isVideoStarting = false;
    static const bool isWatched = StartAlone([display] {
        if (IsClosed(display, -1)) EndWithDisplay();
    });
    static_cast<void>(isWatched); // without a thread to spare the program runs all the same
}

} // namespace platform
