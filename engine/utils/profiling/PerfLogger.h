#pragma once

#include "engine/utils/profiling/IPerfSystem.h"

namespace kivo::utils {

// Writes where the time went into the log, for every frame in which a timer ran longer than 60 ms. Register it with
// IPerfSystem::AddListener while looking for such frames.
class PerfLogger final : public IPerfListener {
public:
    void OnBeginFrame(int frame, int openFrames) override;
    void OnTimer(const IPerfTimer &timer) override;
    void OnNode(const IPerfTimer *timer, double time, double childTime) override;
    void OnNodeEnd() override { --level_; }
    void OnTreeEnd() override {}
    void OnBeginCounters(int, int) override {}
    void OnCounter(const char *, int, int) override {}
    void OnEnd() override {}

private:
    int frame_ = 0;
    int openFrames_ = 0;
    bool isSlow_ = false;
    int level_ = 0; // 1 at the root
};

} // namespace kivo::utils
