#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace platform {

// A text file to which several programs append, each under a lock on the file; only the user may read it. What does not
// get the lock within a second fails. One thread at a time.
class SharedLogFile {
public:
    SharedLogFile() = default;
    ~SharedLogFile() { Close(); }
    SharedLogFile(const SharedLogFile &) = delete;
    SharedLogFile &operator=(const SharedLogFile &) = delete;

    // Wants a closed object. A file of more than `largest` bytes is emptied.
    bool Open(const std::string &path, uint64_t largest);
    void Close();
    bool IsOpen() const { return descriptor_ >= 0; }
    // Others can read it when this returns.
    bool Append(std::string_view text);

private:
    int descriptor_ = -1;
};

} // namespace platform
