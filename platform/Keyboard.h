#pragma once

#include <bitset>
#include <cstdint>

namespace platform {

struct Message;

namespace detail {

// How the keyboard stood at one moment. The queue keeps one with each message, so that whoever takes a message finds
// the keys that were held with it.
class Keyboard {
public:
    // A key's message changes it.
    void Follow(const Message &message);
    // The lock keys also change while another program has the keyboard.
    void SetLocks(uint32_t sdlModifiers) { locks_ = sdlModifiers; }

    bool IsHeld(int virtualKey) const;
    bool IsOn(int lockKey) const;

private:
    std::bitset<256> held_; // by virtual key; of two twins the sided ones
    uint32_t locks_ = 0;
};

// As of the message that was taken last. Main thread only.
const Keyboard &GetKeyboard();
// As of the one that was posted last. Any thread.
Keyboard GetNewestKeyboard();
void SetNewestLocks(uint32_t sdlModifiers);

} // namespace detail

} // namespace platform
