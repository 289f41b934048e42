#pragma once

#include "lanternplay/ipc/IPCMessage.h"
#include "platform/NamedPipe.h"

#include <functional>
#include <mutex>

namespace kivo::lanternplay {

// The two pipes between the library, their server, and one player program. The owner gives it one thread that waits for
// the client and then receives; any thread sends.
class IPCService {
public:
    enum class Role { Server, Client };
    static constexpr size_t kLargestMessage = 1 << 20; // bytes on the wire

    IPCService(const std::string &name, Role role);
    bool HasPipes() const { return hasPipes_; }

    // Until the client has opened both pipes, or is no longer to be expected.
    bool WaitForClient(const std::function<bool()> &isExpected);
    // Waits for the next one. False when the pipes are closed or broken, as by a message that is too large.
    bool Receive(IPCMessage &message);
    // For the receiver. Messages after which it is the same had all arrived before the first of them was handed out.
    uint64_t GetReadCount() const { return readCount_; }
    // A peer that leaves no room for a second breaks the pipes. 0, or the system's error.
    int Send(std::initializer_list<IPCParam> params);
    void Close();

private:
    platform::NamedPipe reading_, writing_;
    bool hasPipes_;
    std::string received_, body_; // the receiver's
    uint64_t readCount_ = 0;
    std::mutex sendMutex_;
    std::string frame_;
};

} // namespace kivo::lanternplay
