#pragma once

#include "engine/game/IGame.h"
#include "engine/python/IScriptFactory.h"
#include "engine/script/Services.h"
#include "engine/utils/profiling/ICharts.h"

// Functions that are in several script modules: those for overlays in game3d and profiling, those for charts in
// profiling and render.
namespace kivo::python {

template <void (game::IGame::*show)(bool, int, int)>
void ShowOverlay(bool isShown, Opt<int, 4> x, Opt<int, 10> y) {
    (Service<game::IGame>::Get().*show)(isShown, x, y);
}

inline void SetProfiling(bool on) { ScriptFactory->SetProfiling(on); }

inline constexpr PyMethodDef kShowRenderInfo = Function<ShowOverlay<&game::IGame::ShowRenderInfo>>(
    "show_render_info",
    "show_render_info(show, x = 4, y = 10)\n"
    "Shows or hides the line of statistics, for example the frames per second. x and y are the place in pixels.");
inline constexpr PyMethodDef kProfiler =
    Function<SetProfiling>("profiler", "profiler(enable)\n"
                                       "Starts or stops the profiler of scripts. Has no effect before the first call "
                                       "of C_debug.set_profile_active, which creates the file for the results.");

// Converts the numbers of curves in the performance graph to a mask. `refuse(position, curve)` raises for an unknown
// curve.
template <class Refuse>
uint32_t ReadCurves(Arguments curves, Refuse refuse) {
    uint32_t mask = 0;
    for (Py_ssize_t i = 0; i < curves.Count(); ++i) {
        if (!PyInt_Check(curves[i])) Raise(PyExc_TypeError, "Invalid curve type: #%zd", i);
        const long curve = PyInt_AS_LONG(curves[i]);
        if (curve < 0 || curve >= utils::IPerfGraph::kSeriesCount) refuse(i, curve);
        mask |= 1u << curve;
    }
    return mask;
}

inline void RequireChart(int chart) {
    if (chart < 0 || chart >= utils::IChartMgr::kChartCount) Raise(PyExc_ValueError, "Invalid chart type: %d", chart);
}

} // namespace kivo::python
