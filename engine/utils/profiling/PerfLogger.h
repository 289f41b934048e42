#pragma once

#include "engine/utils/profiling/IPerfSystem.h"

namespace kivo::utils {

// Logs the timers of every frame in which one of them ran longer than 60 ms. To look for slow frames, register it with
// IPerfSystem::AddListener.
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
