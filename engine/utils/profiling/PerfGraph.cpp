/*
 * Turns the timers of each drawn frame into one chart point per series. OnBeginFrame empties the
 * rows, OnTimer fills those whose timer is in the table, and OnTreeEnd subtracts nested times and
 * adds the points. The timers must therefore be reported before the tree ends. An inactive graph
 * stays registered as a listener but skips the reports.
 */
#include "engine/utils/profiling/PerfGraph.h"

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/framework/Clock.h"

#include <cstring>
#include <iterator>

namespace kivo::utils {

// Scripts refer to the timers by index, so the order must not change.
static constexpr ChartSeries kTimers[] = {
    {"EngineRender", 0xFFFF0000, "Render"},
    {"ScriptRender", 0xFF00B000, "ScriptRender"},
    {"GPURender", 0xFF00FFFF, "GPU"},
    {"CPUSkin", 0xFFFFA0A0, "CPUSkin"},
    {"VertexCommit", 0xFFFF00FF, "VertexCommit"},
    {"SfxRender", 0xFFA0A000, "SfxRender"},
    {"PointCloud", 0xFFFF8000, "PointCloud"},
    {"Culling", 0xFF8000FF, "Culling"},
    {"RenderDependency", 0xFFA000A0, "Dependency"},
    {"EngineUpdate", 0xFFFFFF00, "Update"},
    {"ScriptUpdate", 0xFF20FF00, "ScriptUpdate"},
    {"BoneUpdate", 0xFF80FF80, "BoneUpdate"},
    {"ScriptPlugin", 0xFF8080FF, "ScriptPlugin"},
    {"SfxUpdate", 0xFF80C040, "SfxUpdate"},
    {"VegetationHit", 0xFF300040, "VegHitter"},
    {"FlashUIUpdate", 0xFF808000, "FlashUIUpdate"},
    {"World2DUpdate", 0xFFFF3080, "World2DUpdate"},
    {"EndRender", 0xFF888888, "EndRender"},
};
// FindRow uses one index for both this table and the rows, so their sizes must match.
static_assert(std::size(kTimers) == IPerfGraph::kSeriesCount);

static constexpr ChartLayout kLayout{20, 220, 320, 240, 5000, 24, 3, 1, kTimers, 9};

PerfGraph &PerfGraph::Instance() {
    static PerfGraph graph;
    return graph;
}

PerfGraph::PerfGraph() : chart_(kLayout) {}

void PerfGraph::SetActive(bool active) {
    isActive_ = active;
    if (!active) chart_.Clear();
    IPerfSystem *system = common::g_interfaces.perfSystem;
    // The listener is added only once. If the performance system does not exist yet, the flag
    // stays false and a later activation tries again.
    if (!active || isRegistered_ || !system) return;
    system->AddListener(this);
    isRegistered_ = true;
}

void PerfGraph::SetArea(int x, int y, int width, int height) {
    if (isActive_) chart_.SetArea(x, y, width, height);
}

void PerfGraph::SetScale(int range, int grid) {
    if (isActive_) chart_.SetScale(range, grid);
}

void PerfGraph::SetVisibleMask(uint32_t mask) {
    if (isActive_) chart_.SetVisibleMask(mask);
}

// Compares with the source name, not the label. The bit is the timer's index in the table:
// EngineUpdate has index 9, so its bit is 0x200. Unlike SetVisibleMask, this also works while the
// graph is inactive. An unknown name changes nothing.
void PerfGraph::ShowTimer(const char *name, bool show) {
    for (size_t i = 0; i < std::size(kTimers); ++i) {
        if (std::strcmp(kTimers[i].source, name) != 0) continue;
        const uint32_t bit = 1u << i, mask = chart_.GetVisibleMask();
        chart_.SetVisibleMask(show ? mask | bit : mask & ~bit);
    }
}

PerfGraph::Row *PerfGraph::FindRow(const IPerfTimer &timer) {
    for (size_t i = 0; i < rows_.size(); ++i)
        if (std::strcmp(kTimers[i].source, timer.GetName()) == 0) return &rows_[i];
    return nullptr;
}

void PerfGraph::OnBeginFrame(int, int openFrames) {
    isDrawn_ = isActive_ && openFrames == 1;
    rows_.fill({});
}

void PerfGraph::OnTimer(const IPerfTimer &timer) {
    if (!isDrawn_) return;
    if (Row *row = FindRow(timer)) row->timer = &timer;
}

void PerfGraph::OnTreeEnd() {
    if (!isDrawn_) return;
    for (const Row &row : rows_) {
        Row *outer = nullptr;
        // Climbs to the nearest ancestor that is in the table and charges the time to that one
        // only, so nothing is subtracted twice. If A takes 10 ms, B inside it 6 and C inside B 2,
        // the graph shows 4, 4 and 2.
        for (const IPerfTimer *timer = row.timer; timer && !outer;)
            if ((timer = timer->GetParent())) outer = FindRow(*timer);
        if (outer) outer->innerTime += row.timer->GetValue().first;
    }
    const double time = sys::GetTimeMs();
    for (size_t i = 0; i < rows_.size(); ++i) {
        const Row &row = rows_[i];
        // A series without a timer gets 0, so all series have a point at the same time.
        chart_.AddPoint(int(i), time, row.timer ? float(row.timer->GetValue().first - row.innerTime) : 0);
    }
}

} // namespace kivo::utils
