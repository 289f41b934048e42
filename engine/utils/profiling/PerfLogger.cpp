/*
 * Prints the timer tree of a slow frame while it is being reported. OnTimer prints a header at the
 * first timer above the limit, and OnNode prints only after that, so the timers must be reported
 * before the tree.
 */
#include "engine/utils/profiling/PerfLogger.h"

#include "engine/common/NumberText.h"
#include "engine/common/log/LogPrint.h"

#include <algorithm>
#include <cstdio>

namespace kivo::utils {

using common::NumberText;

static constexpr int kLogLevel = 10;
static constexpr double kSlow = 60; // milliseconds

void PerfLogger::OnBeginFrame(int frame, int openFrames) {
    frame_ = frame;
    openFrames_ = openFrames;
    isSlow_ = false;
    level_ = 0;
}

void PerfLogger::OnTimer(const IPerfTimer &timer) {
    if (isSlow_ || timer.GetValue().first <= kSlow) return;
    isSlow_ = true;
    common::LogPrint(kLogLevel, "===PERFTIMER=== [%5d:%1d]", frame_, openFrames_);
}

void PerfLogger::OnNode(const IPerfTimer *timer, double time, double childTime) {
    // Raised even for nodes that are not printed, because OnNodeEnd lowers it for those too.
    ++level_;
    if (!isSlow_ || !timer || time == 0) return;
    char numbers[128];
    // Own time comes first: 10 ms with 4 in children prints 6 and 10.
    if (childTime != 0)
        std::snprintf(numbers, sizeof numbers, "%6s %6s", NumberText(time - childTime, 3).CStr(),
                      NumberText(time, 3).CStr());
    else
        std::snprintf(numbers, sizeof numbers, "%6s", NumberText(time, 3).CStr());
    constexpr int deepestIndent = 62;
    // Timers directly below the root have level 2 and no indent.
    const int indent = std::min(2 * (level_ - 2), deepestIndent);
    common::LogPrint(kLogLevel, "%*s[%s] %s", indent, "", timer->GetName(), numbers);
}

} // namespace kivo::utils
