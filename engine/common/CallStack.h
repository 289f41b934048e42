#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace kivo::common {

// Where a thread came from. Capturing is cheap enough for every entry of a lock (some ten nanoseconds); names are
// looked up only for a report.
class CallStack {
public:
    static constexpr size_t kMaxAddresses = 32;

    struct Frame {
        uintptr_t address;
        std::string symbol; // empty when unknown
        std::string module;
    };

    CallStack() = default;
    // Captures and resolves at once.
    CallStack(size_t count, size_t framesToSkip);

    // The first address lies in the caller, or that many frames above it. Answers how many were captured.
    size_t Capture(size_t count, size_t framesToSkip);
    void ResolveIfNeeded();

    // Innermost first; empty until resolved.
    const std::vector<Frame> &GetFrames() const { return frames_; }

private:
    std::vector<Frame> frames_;
    uintptr_t addresses_[kMaxAddresses];
    size_t count_ = 0;
};

} // namespace kivo::common
