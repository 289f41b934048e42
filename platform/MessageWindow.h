#pragma once

#include "platform/Message.h"

#include <chrono>
#include <functional>
#include <vector>

// An invisible window that needs no display. It is an address in the message queue, to which other threads post work
// for the thread that dispatches messages. Any thread may create and destroy one.
namespace platform {

using MessageHandler = std::function<void(const Message &)>;

WindowHandle CreateMessageWindow(MessageHandler handler);
// Destroys the window, and returns its waiting messages, so that the caller can release what they carry. If the handler
// is running at the moment, it is not interrupted.
std::vector<Message> DestroyMessageWindow(WindowHandle window);

// Like WaitMessage, for a program without other windows: it waits only for posted messages, and at most this long.
void WaitPostedMessage(std::chrono::milliseconds longest);

} // namespace platform
