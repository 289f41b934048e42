#pragma once

#include "platform/NamedEvent.h"
#include "platform/SharedBlock.h"

#include <atomic>
#include <memory>
#include <string>

namespace kivo::ruvoipc {

// Contents of the shared memory block: seven little-endian 32-bit words, in this order.
struct RuvoStatusBlock {
    static constexpr uint32_t kSize = 28;
    static RuvoStatusBlock Empty();

    uint32_t cbSize = kSize;
    int32_t attached = 0; // 1 after a client has started to update the block
    uint32_t reserved1 = 0, reserved2 = 0;
    uint32_t tick = 0; // time of the last write
    int32_t status = 0;
    int32_t pid = 0;
};

// The shared memory block in which the streaming client stores its status. A named event is its lock: a process that
// has waited for the event successfully holds the lock. Both are deleted by the process that has created them. Not
// thread-safe, except for Abort.
class StatusChannel {
public:
    ~StatusChannel() { Close(); }

    // If `name` is empty, creates a new channel and returns its name. Otherwise opens the channel of this name. Does
    // nothing if a channel is already open.
    void Open(std::string &name);
    void Close();
    const std::string &GetName() const { return name_; }

    // Return false if no channel is open, or if the other process keeps the lock for too long: 1 s for Read, and 5 s
    // for Write.
    bool Read(RuvoStatusBlock &block);
    bool Write(RuvoStatusBlock &block, int status); // also sets status and time in `block`
    void Abort() { isAborted_ = true; }             // stops all waiting for the lock

private:
    bool Lock(int milliseconds);

    std::string name_;
    std::unique_ptr<platform::NamedEvent> lock_;
    platform::SharedBlock block_;
    uint8_t *view_ = nullptr;
    std::atomic<bool> isAborted_ = false;
};

} // namespace kivo::ruvoipc
