#pragma once

#include "lanternplay/ipc/IPCMessage.h"
#include "platform/NamedPipe.h"

#include <functional>
#include <mutex>

namespace kivo::lanternplay {

// The two pipes between the library (server) and a player process (client). One thread of the owner waits for the
// client, and then receives messages. Any thread can send.
class IPCService {
public:
    enum class Role { Server, Client };
    static constexpr size_t kMaxMessageSize = 1 << 20; // in bytes, including escapes

    IPCService(const std::string &name, Role role);
    bool HasPipes() const { return hasPipes_; }

    // Waits until the client has opened both pipes. Returns false if `isExpected` returns false before that.
    bool WaitForClient(const std::function<bool()> &isExpected);
    // Waits for the next message. Returns false if the pipes are closed or broken. A message that is too large also
    // closes them.
    bool Receive(IPCMessage &message);
    // Returns how often Receive has read from the pipe. One read can return several messages. If the count is the same
    // after two messages, the second one had already arrived when Receive returned the first one. Only call this on the
    // receiving thread.
    uint64_t GetReadCount() const { return readCount_; }
    // Returns 0 or the system's error code. If the other process does not make room within a second, the pipes are
    // closed.
    int Send(std::initializer_list<IPCParam> params);
    void Close();

private:
    platform::NamedPipe reading_, writing_;
    bool hasPipes_;
    std::string received_, body_; // only used by the receiving thread
    uint64_t readCount_ = 0;
    std::mutex sendMutex_;
    std::string frame_;
};

} // namespace kivo::lanternplay
