#pragma once

#include "platform/SystemName.h"

#include <atomic>
#include <span>
#include <string_view>

namespace platform {

// A stream of bytes between two programs of one user; each end makes sure of the other's. It serves one client, and its
// name is gone once that has come. Once it is connected, one thread may read while another writes.
class NamedPipe {
public:
    NamedPipe() = default;
    ~NamedPipe();
    NamedPipe(const NamedPipe &) = delete;
    NamedPipe &operator=(const NamedPipe &) = delete;

    // Each wants a fresh object. Creating fails when the name is taken; opening never waits for the server.
    bool Create(std::string_view name);
    bool Open(std::string_view name);
    bool WaitForClient(int milliseconds); // whether it is connected

    // Waits for some bytes. 0 when either end has closed.
    size_t Read(std::span<char> buffer);
    // All of them. 0, or the system's error: that of a timeout when there has been no room for so long.
    int Write(std::string_view bytes, int milliseconds);
    // Ends every read and write at both ends. Any thread.
    void Shutdown();

private:
    void StopListening();

    SystemName name_;
    int listener_ = -1;
    std::atomic<int> socket_ = -1;
};

} // namespace platform
