#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace kivo::common {

// The call stack of a thread. Capturing takes some ten nanoseconds, which is fast enough for every lock. Names are only
// looked up for a report.
class CallStack {
public:
    static constexpr size_t kMaxAddresses = 32;

    struct Frame {
        uintptr_t address;
        std::string symbol; // empty if unknown
        std::string module;
    };

    CallStack() = default;
    // Captures the stack and looks up the names.
    CallStack(size_t count, size_t framesToSkip);

    // The first address is in the caller, or `framesToSkip` frames above it. Returns the number of captured addresses.
    size_t Capture(size_t count, size_t framesToSkip);
    void ResolveIfNeeded();

    // Innermost frame first. Empty until the names have been looked up.
    const std::vector<Frame> &GetFrames() const { return frames_; }

private:
    std::vector<Frame> frames_;
    uintptr_t addresses_[kMaxAddresses];
    size_t count_ = 0;
};

} // namespace kivo::common
