#pragma once

#include <string_view>

namespace platform {

// The system's name of an object that the programs of one user share: "/kivo.1000.Local_Name". Does not use the heap.
// Only for use in this folder.
class SystemName {
public:
    static constexpr const char *kFolder = "/dev/shm"; // where the system keeps the objects as files

    SystemName() = default;
    explicit SystemName(std::string_view name);
    const char *CStr() const { return text_; }

private:
    char text_[256] = {}; // the longest name that the system accepts
};

} // namespace platform
