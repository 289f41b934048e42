#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace platform {

// A text file to which several programs append. Only the user can read it. Each operation locks the file, and fails if
// it has to wait longer than a second for that. One thread at a time.
class SharedLogFile {
public:
    SharedLogFile() = default;
    ~SharedLogFile() { Close(); }
    SharedLogFile(const SharedLogFile &) = delete;
    SharedLogFile &operator=(const SharedLogFile &) = delete;

    // The object must be closed. Empties the file if it has more than `largest` bytes.
    bool Open(const std::string &path, uint64_t largest);
    void Close();
    bool IsOpen() const { return descriptor_ >= 0; }
    // When this returns, other programs can read the text.
    bool Append(std::string_view text);

private:
    int descriptor_ = -1;
};

} // namespace platform
