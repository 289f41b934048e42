/*
 * Measures process memory between Start and Stop; the destructor calls Stop, so a monitor that
 * still runs reports its result then.
 */
#pragma once

#include "engine/utils/profiling/IMemMonitor.h"

#include <cstdint>
#include <string>

namespace kivo::utils {

class MemMonitor final : public IMemMonitor {
public:
    explicit MemMonitor(const char *name) : name_(name) {}
    ~MemMonitor() { Stop(); }
    void Start() override;
    void Stop() override;

private:
    const std::string name_;
    uint64_t startBytes_ = 0;
    bool isRunning_ = false;
};

} // namespace kivo::utils
