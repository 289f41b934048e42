#include "platform/Message.h"

#include "platform/KeyHook.h"
#include "platform/Keyboard.h"
#include "platform/MessageWindow.h"
#include "platform/WindowTable.h"

#include <SDL.h>

#include <atomic>
#include <condition_variable>
#include <deque>
#include <map>
#include <mutex>

namespace platform {

namespace {

std::mutex s_lock;
struct Queued : Message {
    detail::Keyboard keyboard;
};
std::deque<Queued> s_queue;
detail::Keyboard s_newestKeyboard;
detail::Keyboard s_keyboard; // for the main thread, which takes the messages
std::optional<int> s_quit;
bool s_waiting = false;
std::atomic<bool> s_hasStartedMessageLoop = false;
std::atomic<bool> s_hasReceivedQuit = false;
std::condition_variable s_posted;
std::map<WindowHandle, MessageHandler> s_messageWindows;
KeyHook s_keyHook = nullptr; // for the main thread, too

bool IsInput(uint32_t id) {
    return (id >= message::KeyDown && id <= message::UniChar) ||
           (id >= message::MouseMove && id <= message::MouseWheel);
}

// Finds the waiting message that the new one replaces. For a mouse move, that is the last one if no key or button came
// after it. For a size, it is the window's last one: between full screen and another size, a window has its former size
// for a moment.
Message *FindReplacedMessage(const Message &posted) {
    const bool isSize = posted.id == message::Size;
    if (!isSize && posted.id != message::MouseMove) return nullptr;
    for (auto it = s_queue.rbegin(); it != s_queue.rend(); ++it) {
        if (isSize ? it->id != message::Size : !IsInput(it->id)) continue;
        const bool isSame = it->id == posted.id && it->window == posted.window && it->wParam == posted.wParam;
        return isSame ? &*it : nullptr;
    }
    return nullptr;
}

void WakeWaiter() {
    s_posted.notify_one();
    if (!s_waiting) return;
    s_waiting = false;
    SDL_Event wake{};
    wake.type = SDL_USEREVENT;
    SDL_PushEvent(&wake);
}

std::optional<Message> TakeQueued() {
    std::lock_guard lock(s_lock);
    s_keyboard = s_queue.empty() ? s_newestKeyboard : s_queue.front().keyboard;
    if (s_queue.empty()) return std::nullopt;
    Message taken = s_queue.front();
    s_queue.pop_front();
    return taken;
}

bool IsHooked(const Message &taken) {
    return s_keyHook && taken.id >= message::KeyDown && taken.id <= message::SysKeyUp && taken.id != message::Char &&
           s_keyHook(taken);
}

std::optional<Message> TakeQuit() {
    std::lock_guard lock(s_lock);
    if (!s_quit || !s_queue.empty()) return std::nullopt;
    Message quit{.id = message::Quit, .wParam = static_cast<uintptr_t>(*s_quit)};
    s_quit.reset();
    s_hasReceivedQuit = true;
    detail::AcknowledgeTermination();
    return quit;
}

// Returns a copy, because the handler may destroy its own window.
MessageHandler FindHandler(WindowHandle window) {
    std::lock_guard lock(s_lock);
    const auto found = s_messageWindows.find(window);
    return found == s_messageWindows.end() ? nullptr : found->second;
}

} // namespace

const detail::Keyboard &detail::GetKeyboard() { return s_keyboard; }

detail::Keyboard detail::GetNewestKeyboard() {
    std::lock_guard lock(s_lock);
    return s_newestKeyboard;
}

void detail::SetNewestLocks(uint32_t sdlModifiers) {
    std::lock_guard lock(s_lock);
    s_newestKeyboard.SetLocks(sdlModifiers);
}

void PostMessage(WindowHandle window, uint32_t id, uintptr_t wParam, intptr_t lParam) {
    Message posted{window, id, wParam, lParam};
    std::lock_guard lock(s_lock);
    s_newestKeyboard.Update(posted);
    if (Message *overtaken = FindReplacedMessage(posted))
        overtaken->lParam = lParam;
    else
        s_queue.push_back({posted, s_newestKeyboard});
    WakeWaiter();
}

void PostQuitMessage(int exitCode) {
    std::lock_guard lock(s_lock);
    s_quit = exitCode;
    WakeWaiter();
}

bool detail::HasReceivedQuit() { return s_hasReceivedQuit; }

void SetKeyHook(KeyHook hook) { s_keyHook = hook; }

bool detail::HasStartedMessageLoop() { return s_hasStartedMessageLoop; }

std::optional<Message> TakeMessage() {
    s_hasStartedMessageLoop = true;
    for (;;) {
        auto taken = TakeQueued();
        if (!taken) {
            detail::PumpEvents();
            taken = TakeQueued();
        }
        if (!taken) return TakeQuit();
        if (!IsHooked(*taken)) return taken;
    }
}

void WaitMessage() {
    detail::StartVideo();
    for (;;) {
        detail::PumpEvents();
        {
            std::lock_guard lock(s_lock);
            s_waiting = s_queue.empty() && !s_quit;
            if (!s_waiting) return;
        }
        SDL_WaitEvent(nullptr);
    }
}

void WaitPostedMessage(std::chrono::milliseconds longest) {
    std::unique_lock lock(s_lock);
    s_posted.wait_for(lock, longest, [] { return !s_queue.empty() || s_quit; });
}

bool IsQuitPending() {
    detail::PumpEvents();
    std::lock_guard lock(s_lock);
    if (s_quit) s_hasReceivedQuit = true;
    return s_quit.has_value();
}

intptr_t DispatchMessage(const Message &message) {
    return SendMessage(message.window, message.id, message.wParam, message.lParam);
}

intptr_t SendMessage(WindowHandle window, uint32_t id, uintptr_t wParam, intptr_t lParam) {
    if (const auto *record = detail::FindWindow(window)) return record->procedure(window, id, wParam, lParam);
    if (const MessageHandler handler = FindHandler(window)) handler({window, id, wParam, lParam});
    return 0;
}

WindowHandle detail::NewWindowHandle() {
    static std::atomic<WindowHandle> last = 0;
    return ++last;
}

WindowHandle CreateMessageWindow(MessageHandler handler) {
    std::lock_guard lock(s_lock);
    return s_messageWindows.emplace(detail::NewWindowHandle(), std::move(handler)).first->first;
}

std::vector<Message> DestroyMessageWindow(WindowHandle window) {
    decltype(s_messageWindows)::node_type entry; // outlives the lock: it destroys the handler, and what that holds
    std::vector<Message> waiting;
    std::lock_guard lock(s_lock);
    if (!(entry = s_messageWindows.extract(window))) return waiting;
    std::erase_if(s_queue, [&](const Message &queued) {
        if (queued.window == window) waiting.push_back(queued);
        return queued.window == window;
    });
    return waiting;
}

} // namespace platform
