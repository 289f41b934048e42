/*
 * Owns the fixed set of charts and passes sampling and drawing on to those that are active. The
 * layout table defines each chart, and its order gives both the chart numbers and the series
 * numbers that run across all charts. Samples and drawing take their time from the same clock,
 * which the charts need to compute the age of a point.
 */
#include "engine/utils/profiling/ChartMgr.h"

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/framework/Clock.h"
#include "engine/utils/profiling/PerfGraph.h"

namespace kivo::utils {

namespace {

constexpr ChartSeries kRates[] = {
    {"RenderFPS", 0xFF00FF00, "FrameProfile_RenderRate"},
    {"LogicFPS", 0xFFFF0000, "FrameProfile_LogicRate"},
};
constexpr ChartSeries kTriangles[] = {{"TriangleCount", 0xFFFF0000, "FrameProfile_TriCount"}};
constexpr ChartSeries kDraws[] = {{"DPCount", 0xFFFF0000, "FrameProfile_DPCount"}};
constexpr ChartSeries kParticles[] = {
    {"ParticleUpdateCount", 0xFF00FF00, "FrameProfile_TotalParticleCount"},
    {"ParticleRenderCount", 0xFFFF0000, "FrameProfile_RenderParticleCount"},
    {"PolyTubeCount", 0xFF0000FF, "FrameProfile_RenderPolyTubeCount"},
};
// Tools depend on these labels, including the spelling mistakes.
constexpr ChartSeries kVideoMemory[] = {
    {"Texture(MB)", 0xFFFF0000, "FrameVRam_Texture"},      {"RenderTarge(MB)", 0xFF00FF00, "VRam_RenderTarget"},
    {"DepthStencil(MB)", 0xFF0000FF, "VRam_DepthStencil"}, {"VertexBuffer(MB)", 0xFFFFFF00, "FrameVRam_Vertex"},
    {"IndexBuffer(MB)", 0xFFFF00FF, "FrameVRam_Index"},    {"VertexPool(MB)", 0xFF55AA55, "VRam_VertexPool"},
};

// Reordering the entries changes the numbers that callers use. The video memory chart divides its
// values by 1,048,576 to show megabytes. The last chart has no series, so sampling adds nothing to
// it.
constexpr ChartLayout kLayouts[] = {
    {20, 20, 160, 120, 15000, 60, 10, 1, kRates},
    {220, 20, 160, 120, 15000, 200000, 40000, 1, kTriangles},
    {420, 20, 160, 120, 15000, 600, 100, 1, kDraws},
    {620, 20, 160, 120, 15000, 400, 100, 1, kParticles},
    {620, 160, 160, 120, 5000, 300, 30, 1.0f / (1 << 20), kVideoMemory},
    {IChartMgr::kTaskChartLeft, IChartMgr::kTaskChartTop, 550, 350, 5, 0, 10, 1, {}},
};
// Checks only the number of charts, not their order or the total of the series.
static_assert(std::size(kLayouts) == IChartMgr::kChartCount);

} // namespace

ChartMgr &ChartMgr::Instance() {
    static ChartMgr charts;
    return charts;
}

ChartMgr::ChartMgr() {
    // Charts start inactive. Places and layouts share their index, which GetLastValue depends on.
    for (const ChartLayout &layout : kLayouts) places_.push_back({Chart(layout)});
}

void ChartMgr::Activate(int chart, bool active) {
    if (chart < 0 || size_t(chart) >= places_.size()) return;
    places_[size_t(chart)].isActive = active;
    // Inactive charts are not sampled, so after this GetLastValue returns 0 for their series.
    if (!active) places_[size_t(chart)].chart.Clear();
}

void ChartMgr::SampleAll() {
    if (!common::g_interfaces.perfSystem) return;
    for (Place &place : places_)
        if (place.isActive) place.chart.Sample(sys::GetTimeMs(), *common::g_interfaces.perfSystem);
}

void ChartMgr::DrawAll(IChartPainter &painter) {
    for (const Place &place : places_)
        if (place.isActive) place.chart.Draw(sys::GetTimeMs(), painter);
    if (PerfGraph::Instance().IsActive()) PerfGraph::Instance().Draw(sys::GetTimeMs(), painter);
}

float ChartMgr::GetLastValue(int series) const {
    for (size_t i = 0; i < places_.size() && series >= 0; ++i) {
        const int count = int(kLayouts[i].series.size());
        // Series 5 skips the first three charts with 2, 1 and 1 series, and becomes series 1 of
        // the particle chart. Negative numbers and those past the last series give 0.
        if (series < count) return places_[i].chart.GetLastValue(series);
        series -= count;
    }
    return 0;
}

} // namespace kivo::utils
