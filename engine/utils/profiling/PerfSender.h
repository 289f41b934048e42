#pragma once

#include "engine/utils/profiling/IPerfSystem.h"

namespace kivo::utils {

// Puts marks into a system-wide trace of events, through `Scenario::Mark` of a library that is not ours.
class PerfMarkApi {
public:
    // False when the library is missing; also, with a line in the log, when it lacks the function.
    bool Bind(const char *library);
    // Nothing while it is not bound.
    void Mark(int kind, int subKind, const char16_t *text) const {
        if (mark_) mark_(int64_t(uint64_t(uint32_t(subKind)) << 32 | uint32_t(kind)), text);
    }

private:
    void (*mark_)(int64_t id, const char16_t *text) = nullptr;
};

// Tells the measurements of every frame as marks of its performance system. Kinds 0 to 5 are the frame's own steps.
//
//     7  "frame open-frames"
//     6  "timer frame open-frames milliseconds", for each timer without a parent
//     9  "timer depth milliseconds of-them-in-children", for each place in the frame's tree
//     8  without a text: the tree ends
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
