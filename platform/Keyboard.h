#pragma once

#include <bitset>
#include <cstdint>

namespace platform {

struct Message;

namespace detail {

// State of the keyboard at one moment. The queue stores one with each message, so that code which handles the message
// sees the keys as they were then.
class Keyboard {
public:
    // Updates the state if the message is about a key.
    void Update(const Message &message);
    // Separate, because lock keys also change while another program has the keyboard.
    void SetLocks(uint32_t sdlModifiers) { locks_ = sdlModifiers; }

    bool IsHeld(int virtualKey) const;
    bool IsOn(int lockKey) const;

private:
    std::bitset<256> held_; // by virtual key; for Shift, Control and Alt the left and right keys
    uint32_t locks_ = 0;
};

// State as of the message that was taken last. Main thread only.
const Keyboard &GetKeyboard();
// State as of the message that was posted last. Any thread.
Keyboard GetNewestKeyboard();
void SetNewestLocks(uint32_t sdlModifiers);

} // namespace detail

} // namespace platform
