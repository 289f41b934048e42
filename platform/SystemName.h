#pragma once

#include <string_view>

namespace platform {

// What the system calls an object that the programs of one user share by name: "/kivo.1000.Local_Name". Nothing is
// allocated. For use within this folder.
class SystemName {
public:
    static constexpr const char *kFolder = "/dev/shm"; // in which they lie as files

    SystemName() = default;
    explicit SystemName(std::string_view name);
    const char *CStr() const { return text_; }

private:
    char text_[256] = {}; // the system takes no longer ones
};

} // namespace platform
