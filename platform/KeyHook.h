#pragma once

namespace platform {

struct Message;

// The hook is called with each message about a pressed or released key when it is taken from the queue. If it returns
// true, the message is dropped. There is only one hook; null removes it.
using KeyHook = bool (*)(const Message &message);
void SetKeyHook(KeyHook hook);

} // namespace platform
