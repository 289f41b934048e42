#pragma once

#include <memory>

namespace kivo::utils {

// Logs by how much the process's memory grows between start and stop.
class IMemMonitor {
public:
    virtual ~IMemMonitor() = default; // stops
    virtual void Start() = 0;
    virtual void Stop() = 0;
};

// Monitors memory until the end of the scope. Names are cut to 255 characters.
class [[nodiscard]] ScopedMemMonitor {
public:
    [[gnu::format(printf, 2, 3)]] explicit ScopedMemMonitor(const char *format, ...);

private:
    std::unique_ptr<IMemMonitor> monitor_; // null while monitoring is off
};

} // namespace kivo::utils
