#pragma once

#include "engine/utils/profiling/IPerfSystem.h"

namespace kivo::utils {

// Writes marks into a system-wide event trace, with the function `Scenario::Mark` of an external library.
class PerfMarkApi {
public:
    // Returns false if the library or its function is missing. Only a missing function is logged.
    bool Bind(const char *library);
    // Does nothing unless the library is bound.
    void Mark(int kind, int subKind, const char16_t *text) const {
        if (mark_) mark_(int64_t(uint64_t(uint32_t(subKind)) << 32 | uint32_t(kind)), text);
    }

private:
    void (*mark_)(int64_t id, const char16_t *text) = nullptr;
};

// Sends the measurements of every frame as marks, through its performance system. Kinds 0 to 5 are the steps of the
// frame itself.
//
//     7  "frame open-frames"
//     6  "timer frame open-frames milliseconds", for each timer without a parent
//     9  "timer depth milliseconds child-milliseconds", for each node in the frame's tree
//     8  no text: end of the tree
class PerfSender final : public IPerfListener {
public:
    explicit PerfSender(IPerfSystem &system) : system_(system) {}

    void OnBeginFrame(int frame, int openFrames) override;
    void OnTimer(const IPerfTimer &timer) override;
    void OnNode(const IPerfTimer *timer, double time, double childTime) override;
    void OnNodeEnd() override { --depth_; }
    void OnTreeEnd() override { system_.Mark(8, 0, nullptr); }
    void OnBeginCounters(int, int) override {}
    void OnCounter(const char *, int, int) override {}
    void OnEnd() override {}

private:
    [[gnu::format(printf, 3, 4)]] void Mark(int kind, const char *format, ...);

    IPerfSystem &system_;
    int frame_ = 0, openFrames_ = 0, depth_ = 0;
};

} // namespace kivo::utils
