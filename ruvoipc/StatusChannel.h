#pragma once

#include "platform/NamedEvent.h"
#include "platform/SharedBlock.h"

#include <atomic>
#include <memory>
#include <string>

namespace kivo::ruvoipc {

// Seven little-endian words, in this order, at the start of the shared block.
struct RuvoStatusBlock {
    static constexpr uint32_t kSize = 28;
    static RuvoStatusBlock Empty();

    uint32_t cbSize = kSize;
    int32_t attached = 0; // 1 once a client fills the block
    uint32_t reserved1 = 0, reserved2 = 0;
    uint32_t tick = 0; // of the last write
    int32_t status = 0;
    int32_t pid = 0;
};

// The block in which the streaming client keeps its status, with the named event that is its lock: whoever has taken
// the event holds it. Both go with the side that made them. One thread at a time, but for `Abort`.
class StatusChannel {
public:
    ~StatusChannel() { Close(); }

    // An empty name makes a new channel and becomes its name; any other opens that one. An open channel stays as it is.
    void Open(std::string &name);
    void Close();
    const std::string &GetName() const { return name_; }

    // False without a channel, or when the other side keeps the lock for 1 s or, of a write, for 5 s.
    bool Read(RuvoStatusBlock &block);
    bool Write(RuvoStatusBlock &block, int status); // gives the block that status and the time, too
    void Abort() { isAborted_ = true; }             // nothing waits for the lock any more

private:
    bool Lock(int milliseconds);

    std::string name_;
    std::unique_ptr<platform::NamedEvent> lock_;
    platform::SharedBlock block_;
    uint8_t *view_ = nullptr;
    std::atomic<bool> isAborted_ = false;
};

} // namespace kivo::ruvoipc
