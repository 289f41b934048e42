#pragma once

namespace platform {

struct Message;

// Sees every message of a key as it is taken from the queue; those for which it answers true go no further. One hook,
// for the life of the process; null takes it away.
using KeyHook = bool (*)(const Message &message);
void SetKeyHook(KeyHook hook);

} // namespace platform
