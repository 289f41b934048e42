#pragma once

#include "engine/framework/Clock.h"
#include "engine/utils/profiling/PerfItem.h"
#include "engine/utils/profiling/PerfReports.h"
#include "engine/utils/profiling/PerfSender.h"

namespace kivo::utils {

// Main thread only, except for looking up timers and counters and adding to counters.
class PerfSystem final : public IPerfSystem {
public:
    static PerfSystem &Instance();
    explicit PerfSystem(double (*now)() = sys::GetTimeMs) : tree_(now) {}

    void SetEnabled(bool enable) override { isEnabled_ = enable; }
    bool IsEnabled() const override { return isEnabled_; }
    IPerfTimer *GetTimer(const char *name) override { return timers_.Get(name, tree_.GetRunning(), tree_); }
    IPerfTimer *FindTimer(const char *name) override { return timers_.Find(name); }
    IPerfCounter *GetCounter(const char *name) override { return counters_.Get(name, nullptr); }
    IPerfCounter *FindCounter(const char *name) override { return counters_.Find(name); }
    void BeginFrame() override;
    void EndFrame() override;
    void AfterFrame() override;
    void AddListener(IPerfListener *listener) override { listeners_.push_back(listener); }
    void Mark(int kind, int subKind, const char16_t *text) override { markApi_.Mark(kind, subKind, text); }
    void SetMainThread(uint32_t id) override { tree_.SetThread(id); }

    // Sends all marks and the measurements of each frame to this library, if it exists.
    void StartMarks(const char *library) {
        if (markApi_.Bind(library)) AddListener(&markSender_);
    }
    // Writes the reports once every `frames` frames, starting with frame 1. 0 switches them off.
    void SetReportInterval(uint32_t frames) { reportInterval_ = frames; }
    PerfReports &GetReports() { return reports_; }
    int GetFrame() const { return frame_; }
    const PerfTable<PerfTimer> &GetTimers() const { return timers_; }
    const PerfTable<PerfCounter> &GetCounters() const { return counters_; }

    // Stops measuring and clears all names. Modules that end later still have pointers to their timers and counters.
    void Release();

private:
    void Report();
    void Reset(bool keep);

    std::atomic<bool> isEnabled_ = true;
    PerfTree tree_;
    PerfTable<PerfTimer> timers_;
    PerfTable<PerfCounter> counters_;
    std::vector<IPerfListener *> listeners_;
    PerfMarkApi markApi_;
    PerfSender markSender_{*this};
    PerfReports reports_{*this};
    uint32_t reportInterval_ = 0;
    int frame_ = 0;
    // How often this frame was drawn. Not 0 at first, so that the time before the first frame is not reported.
    int timesEnded_ = 10;
};

} // namespace kivo::utils
