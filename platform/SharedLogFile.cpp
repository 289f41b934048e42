#include "platform/SharedLogFile.h"

#include "platform/Descriptor.h"

#include <chrono>
#include <fcntl.h>
#include <sys/file.h>
#include <thread>
#include <unistd.h>
#include <utility>

namespace platform {

// flock() has no timeout, so try again and again.
static bool Lock(int descriptor) {
    using namespace std::chrono;
    for (const auto end = steady_clock::now() + 1s; flock(descriptor, LOCK_EX | LOCK_NB) != 0;) {
        if (steady_clock::now() >= end) return false;
        std::this_thread::sleep_for(1ms);
    }
    return true;
}

bool SharedLogFile::Open(const std::string &path, uint64_t largest) {
    descriptor_ = open(path.c_str(), O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC, 0600);
    if (IsOpen() && Lock(descriptor_) &&
        (uint64_t(GetDescriptorSize(descriptor_)) <= largest || ftruncate(descriptor_, 0) == 0))
        return flock(descriptor_, LOCK_UN) == 0;
    Close();
    return false;
}

void SharedLogFile::Close() {
    if (IsOpen()) close(std::exchange(descriptor_, -1));
}

bool SharedLogFile::Append(std::string_view text) {
    if (!IsOpen() || !Lock(descriptor_)) return false;
    const bool isWritten = write(descriptor_, text.data(), text.size()) == ssize_t(text.size());
    flock(descriptor_, LOCK_UN);
    return isWritten;
}

} // namespace platform
