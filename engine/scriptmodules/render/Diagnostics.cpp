// The renderer's reports, the performance graph and the charts.
#include "engine/scriptmodules/Diagnostics.h"
#include "engine/scriptmodules/render/Shared.h"
#include "engine/utils/IUtils.h"
#include "engine/utils/profiling/ICharts.h"
#include "engine/utils/xml/XmlDoc.h"

namespace kivo::python::render_module {

namespace {

using utils::IChartMgr;
using utils::IPerfGraph;

IPerfGraph &Graph() { return Require(Require(common::g_interfaces.utils).GetPerfGraph()); }
IChartMgr &Charts() { return Require(Require(common::g_interfaces.utils).GetChartMgr()); }

std::string OutputDebugStatus(Opt<uint32_t, 1u> kind) {
    utils::XmlDoc report;
    return Renderer().OutputDebugStatus(report, DebugReport(kind.value)) ? report->GetXmlText() : "";
}

void ActivateGraph(bool isActive) { Graph().SetActive(isActive); }

void SetGraphArea(int x, int y, int width, int height) {
    if (Graph().IsActive()) Graph().GetChart().SetArea(x, y, width, height);
}

void SetGraphScale(int range, int grid) {
    if (Graph().IsActive()) Graph().GetChart().SetScale(range, grid);
}

void SetGraphCurves(Arguments curves) {
    const uint32_t mask =
        ReadCurves(curves, [](Py_ssize_t i, long) { Raise(PyExc_ValueError, "Invalid curve value: #%zd", i); });
    if (Graph().IsActive()) Graph().GetChart().SetVisibleMask(mask);
}

float GetGraphData(int curve) {
    if (!Graph().IsActive() || curve < 0 || curve >= IPerfGraph::kSeriesCount)
        Raise(PyExc_ValueError, "Invalid series type or PerfGraph is deactivated!");
    return Graph().GetChart().GetLastValue(curve);
}

void ActivateChart(int chart, bool isActive) {
    RequireChart(chart);
    Charts().Activate(chart, isActive);
}

float GetSeriesData(int series) {
    if (series < 0 || series >= IChartMgr::kSeriesCount) Raise(PyExc_ValueError, "Invalid series type: %d", series);
    return Charts().GetLastValue(series);
}

constexpr PyMethodDef kFunctions[] = {
    Function<OutputDebugStatus>("output_debug_status", "output_debug_status(type = 1) -> str\n"
                                                       "Returns XML: with 1 the textures and other resources, with 2 "
                                                       "the draws of the frame after the last such call."),
    Function<ActivateGraph>(
        "activate_perf_graph",
        "activate_perf_graph(active)\n"
        "Shows or hides a graph of the times in each frame. Show it before you call the other functions for it."),
    Function<SetGraphArea>("set_perf_graph_area", "set_perf_graph_area(x, y, w, h)\n"
                                                  "Places the graph, in pixels."),
    Function<SetGraphCurves>("set_perf_graph_curves", "set_perf_graph_curves(*curves)\n"
                                                      "Chooses the curves of the graph, which are PGC_ constants."),
    Function<SetGraphScale>("set_perf_graph_scale",
                            "set_perf_graph_scale(max_time, unit_time)\n"
                            "Sets the time at the top of the graph, and the step of its grid, in milliseconds."),
    Function<GetGraphData>(
        "get_perf_graph_data",
        "get_perf_graph_data(curve) -> milliseconds\n"
        "Returns the newest value of a curve, which is a PGC_ constant. Raises ValueError while the graph is hidden."),
    Function<ActivateChart>("activate_chart", "activate_chart(chart_type, active)\n"
                                              "Shows or hides a chart, which is a CT_ constant."),
    Function<GetSeriesData>(
        "get_series_data",
        "get_series_data(series) -> float\n"
        "Returns the newest value of a chart's curve, which is an SI_ constant, or 0 while the chart is hidden."),
};

} // namespace

FunctionTable DiagnosticFunctions() { return kFunctions; }

} // namespace kivo::python::render_module
