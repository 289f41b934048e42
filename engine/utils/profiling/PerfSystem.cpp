/*
 * Runs the cycle of a frame: BeginFrame clears the measurements, EndFrame reports them to the
 * listeners, and AfterFrame writes the reports at the chosen interval. A frame may end several
 * times, but only the first time is reported; a frame that never ended is reported by the next
 * BeginFrame. Reports must come before resets, which clear the tree.
 */
#include "engine/utils/profiling/PerfSystem.h"

#include "engine/common/Listeners.h"
#include "engine/common/Truncate.h"

#include <algorithm>
#include <climits>

namespace kivo::utils {

PerfSystem &PerfSystem::Instance() {
    static PerfSystem system;
    return system;
}

void PerfSystem::BeginFrame() {
    if (timesEnded_ == 0) Report(); // the last frame was not drawn
    Reset(false);
    ++frame_;
    timesEnded_ = 0;
}

void PerfSystem::EndFrame() {
    const bool isFirst = timesEnded_ == 0;
    ++timesEnded_;
    if (isFirst) Report();
    Reset(isFirst);
}

void PerfSystem::AfterFrame() {
    // An interval of 60 writes in frames 1, 61 and 121. The remainder on the right is needed for
    // an interval of 1, where both sides are 0 in each frame.
    if (reportInterval_ == 0 || uint32_t(frame_) % reportInterval_ != 1 % reportInterval_) return;
    reports_.WriteCounters();
    reports_.WriteItems();
}

void PerfSystem::Report() {
    if (!isEnabled_ || listeners_.empty()) return;
    const std::vector<PerfTimer *> timers = timers_.List();
    const std::vector<PerfCounter *> counters = counters_.List();
    common::NotifyAll(listeners_, [&](IPerfListener &listener) {
        listener.OnBeginFrame(frame_, timesEnded_);
        for (const PerfTimer *timer : timers) listener.OnTimer(*timer);
        tree_.Report(listener);
        listener.OnTreeEnd();
        listener.OnBeginCounters(frame_, timesEnded_);
        for (const PerfCounter *counter : counters) {
            const PerfValue value = counter->GetLastValue();
            // Byte counts may be too large for the listeners' int.
            listener.OnCounter(counter->GetName(), common::TruncateWithin(value.first),
                               common::TruncateWithin(value.second));
        }
        listener.OnEnd();
    });
}

void PerfSystem::Reset(bool keep) {
    if (!isEnabled_) return;
    timers_.Reset(keep);
    counters_.Reset(keep);
    tree_.Clear();
}

void PerfSystem::Release() {
    isEnabled_ = false;
    timers_.Hide();
    counters_.Hide();
    reports_.ClearSettings();
    tree_.Clear();
}

} // namespace kivo::utils
