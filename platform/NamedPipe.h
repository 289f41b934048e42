#pragma once

#include "platform/SystemName.h"

#include <atomic>
#include <span>
#include <string_view>

namespace platform {

// A byte stream between two programs of one user. Each end checks the user of the other. The pipe serves one client,
// and its name is removed when that has connected. After that, one thread may read while another writes.
class NamedPipe {
public:
    NamedPipe() = default;
    ~NamedPipe();
    NamedPipe(const NamedPipe &) = delete;
    NamedPipe &operator=(const NamedPipe &) = delete;

    // Call one of these, once per object. Create fails if the name is taken. Open never waits for the server.
    bool Create(std::string_view name);
    bool Open(std::string_view name);
    bool WaitForClient(int milliseconds); // returns whether it has connected

    // Waits for data and returns the number of bytes read. 0 if either end has closed the pipe.
    size_t Read(std::span<char> buffer);
    // Writes all bytes. Returns 0 or the system's error, which is ETIMEDOUT if this takes longer than `milliseconds`.
    int Write(std::string_view bytes, int milliseconds);
    // Makes every read and write return, at both ends. Any thread.
    void Shutdown();

private:
    void StopListening();

    SystemName name_;
    int listener_ = -1;
    std::atomic<int> socket_ = -1;
};

} // namespace platform
