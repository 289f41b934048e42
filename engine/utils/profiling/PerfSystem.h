#pragma once

#include "engine/framework/Clock.h"
#include "engine/utils/profiling/PerfItem.h"
#include "engine/utils/profiling/PerfReports.h"
#include "engine/utils/profiling/PerfSender.h"

namespace kivo::utils {

// Only what the interface allows to other threads is theirs: looking timers and counters up, and adding to counters.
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

    // From now on the marks and each frame's measurements go to that library, if it is there.
    void StartMarks(const char *library) {
        if (markApi_.Bind(library)) AddListener(&markSender_);
    }
    // Writes the reports in the first frame of so many; 0 for never.
    void SetReportInterval(uint32_t frames) { reportInterval_ = frames; }
    PerfReports &GetReports() { return reports_; }
    int GetFrame() const { return frame_; }
    const PerfTable<PerfTimer> &GetTimers() const { return timers_; }
    const PerfTable<PerfCounter> &GetCounters() const { return counters_; }

    // Stops measuring and forgets all names. Modules that end later still hold their timers and counters.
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
    int timesEnded_ = 10; // of this frame, which may be drawn more than once; the time before the first is not reported
};

} // namespace kivo::utils
