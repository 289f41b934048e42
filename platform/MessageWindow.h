#pragma once

#include "platform/Message.h"

#include <chrono>
#include <functional>
#include <vector>

// A window that nobody sees and that needs no display: an address in the message queue, to which other threads post
// work for the thread that dispatches. Any thread creates and destroys one.
namespace platform {

using MessageHandler = std::function<void(const Message &)>;

WindowHandle CreateMessageWindow(MessageHandler handler);
// Answers the messages that still waited for the window, unhandled, so that what they carry can be released. A call of
// the handler that is under way goes on to its end.
std::vector<Message> DestroyMessageWindow(WindowHandle window);

// WaitMessage for a program that has no other windows: it hears only of what is posted, and no longer than so.
void WaitPostedMessage(std::chrono::milliseconds longest);

} // namespace platform
