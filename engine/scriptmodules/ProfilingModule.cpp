#include "engine/scriptmodules/ProfilingModule.h"

#include "engine/common/log/LogPrint.h"
#include "engine/common/module/IClient.h"
#include "engine/device/KivoDevice.h"
#include "engine/framework/SystemInfo.h"
#include "engine/game/IGame.h"
#include "engine/render/ID3DDevice.h"
#include "engine/render/IRenderer.h"
#include "engine/rm/ResourceMemory.h"
#include "engine/script/Module.h"
#include "engine/script/Services.h"
#include "engine/scriptmodules/Diagnostics.h"
#include "engine/scriptmodules/ProcessList.h"
#include "engine/toolkit/KivoWindow.h"
#include "engine/utils/IUtils.h"
#include "engine/utils/profiling/ICharts.h"
#include "engine/utils/profiling/IMemProfiler.h"
#include "engine/utils/profiling/IPerfSystem.h"

namespace kivo::python {

namespace {

using common::g_interfaces;
using game::IGame;
using utils::IMemProfiler;

// --- the machine

int GetCpuCount() { return int(sys::CpuInfo::Instance().processorCount); }
// The parameter is the index of a processor. All have the same name.
std::string GetCpuName(int) { return sys::CpuInfo::Instance().name; }
int GetCpuMhz(int) { return int(sys::CpuInfo::Instance().mhz); }
Long GetProcessMemory() { return {int64_t(sys::MemoryInfo::Instance().GetProcessMemoryUsed())}; }
Long GetSystemMemory() { return {int64_t(sys::MemoryInfo::Instance().GetTotalPhysicalMemory())}; }
std::string GetDeviceModel() { return sys::GetDeviceModel(); }

// The first three items, which are name, system and version, are only known on hand-held devices.
Ref GetDeviceInfo() {
    const toolkit::WindowParams &window = Require(Service<client::IClient>::Get().GetMainWindow()).GetParams();
    return MakeTuple("", "", "", "windows", window.width, window.height);
}

std::string GetVideoCardName() {
    const device::KivoDevice *device = g_interfaces.d3dDevice ? g_interfaces.d3dDevice->GetDevice() : nullptr;
    if (!device || device->GetAdapterInfoList().adapters.empty()) return {};
    return device->GetAdapterInfoList().adapters.front().description;
}

// --- timers and counters of the last frame

float GetTimerData(const char *name) {
    const utils::IPerfTimer *timer = g_interfaces.perfSystem ? g_interfaces.perfSystem->FindTimer(name) : nullptr;
    if (timer) return float(timer->GetLastValue().first - timer->GetLastValue().second);
    common::LogError("Invalid timer name: %s", name);
    return 0;
}

float GetCounterData(const char *name) {
    const utils::IPerfCounter *counter = g_interfaces.perfSystem ? g_interfaces.perfSystem->FindCounter(name) : nullptr;
    if (counter) return float(counter->GetLastValue().first);
    common::LogError("Invalid counter name: %s", name);
    return 0;
}

// --- charts; without them their functions do nothing

utils::IPerfGraph *FindGraph() { return g_interfaces.utils ? g_interfaces.utils->GetPerfGraph() : nullptr; }

void ActivateGraph(bool isActive) {
    if (auto *graph = FindGraph()) graph->SetActive(isActive);
}
void SetGraphArea(int x, int y, int width, int height) {
    if (auto *graph = FindGraph()) graph->GetChart().SetArea(x, y, width, height);
}
void SetGraphScale(int maxTime, int unitTime) {
    if (auto *graph = FindGraph()) graph->GetChart().SetScale(maxTime, unitTime);
}

void SetGraphCurves(Arguments curves) {
    const uint32_t mask =
        ReadCurves(curves, [](Py_ssize_t, long curve) { Raise(PyExc_ValueError, "Invalid chart type: #%ld", curve); });
    if (auto *graph = FindGraph()) graph->GetChart().SetVisibleMask(mask);
}

void ActivateChart(int chart, bool isActive) {
    RequireChart(chart);
    auto *charts = g_interfaces.utils ? g_interfaces.utils->GetChartMgr() : nullptr;
    if (charts) charts->Activate(chart, isActive);
}

// --- memory use on the graphics device, in bytes

uint32_t GetResourceSize(int type) {
    if (type < 0 || type >= rm::kResourceTypeCount) RaisePending();
    return rm::GetResourceMemory(rm::ResourceType(type));
}

constexpr PyMethodDef kFunctions[] = {
    kProfiler,
    kShowRenderInfo,
    Function<&IGame::GetLogicRate>("get_logic_rate",
                                   "get_logic_rate() -> float\n"
                                   "Returns how many frames per second the scripts and the world run at."),
    Function<&IGame::GetRenderRate>("get_render_rate", "get_render_rate() -> float\n"
                                                       "Returns how many frames per second are drawn."),
    Function<&IGame::GetDpNum>("get_dp_num",
                               "get_dp_num() -> int\n"
                               "Returns the number of draw calls in the last frame, without those of the UI."),
    Function<&IGame::GetPrimNum>(
        "get_prim_num", "get_prim_num() -> int\n"
                        "Returns the number of triangles and lines in the last frame, without those of the UI."),
    Function<&render::IRenderer::GetDrawCount>(
        "get_dp_num_by_type", "get_dp_num_by_type(type) -> int\n"
                              "Returns the number of draw calls of effects for render.GeometrySource_SFX, and of other "
                              "objects for render.GeometrySource_UNDEFINED. Returns 0 for other types."),
    Function<GetCpuCount>("get_cpu_count", "get_cpu_count() -> int\n"
                                           "Returns the number of processor cores."),
    Function<GetCpuName>("get_cpu_name", "get_cpu_name(cpu_idx) -> str\n"
                                         "Returns the name of the processor. The index has no effect."),
    Function<GetCpuMhz>("get_cpu_mhz", "get_cpu_mhz(cpu_idx) -> int\n"
                                       "Returns the speed of the processor in MHz. The index has no effect."),
    Function<GetProcessMemory>("get_process_mem_used", "get_process_mem_used() -> bytes\n"
                                                       "Returns how much memory the game uses."),
    Function<GetSystemMemory>("get_system_total_mem", "get_system_total_mem() -> bytes\n"
                                                      "Returns how much memory the computer has."),
    Function<GetTimerData>(
        "get_timer_data",
        "get_timer_data(timer_name) -> milliseconds\n"
        "Returns the time of a part of the last frame, for example \"Render\". Logs an error and returns 0 if there is "
        "no such part. The setting profiling/TimingOutput creates a list of all names."),
    Function<GetCounterData>("get_counter_data",
                             "get_counter_data(counter_name) -> float\n"
                             "Returns a number that was counted in the last frame, for example "
                             "\"FrameProfile_LogicRate\". The names are in the same list as those of get_timer_data."),
    Function<ActivateGraph>(
        "activate_timer_graph",
        "activate_timer_graph(active)\n"
        "Shows or hides a graph of the times in each frame. Show it before you call the other functions for it."),
    Function<SetGraphArea>("set_timer_graph_area", "set_timer_graph_area(x, y, w, h)\n"
                                                   "Places the graph, in pixels."),
    Function<SetGraphCurves>("set_timer_graph_curves",
                             "set_timer_graph_curves(*curves)\n"
                             "Chooses the curves of the graph, from 0 to 17. The graph shows their names."),
    Function<SetGraphScale>("set_timer_graph_scale",
                            "set_timer_graph_scale(max_time, unit_time)\n"
                            "Sets the time at the top of the graph, and the step of its grid, in milliseconds."),
    Function<ActivateChart>("activate_counter_graph",
                            "activate_counter_graph(chart_type, active)\n"
                            "Shows or hides a chart, from 0 to 5. The CT_ constants of render name them."),
    Function<GetVideoCardName>("get_video_card_name", "get_video_card_name() -> str\n"
                                                      "Returns the name of the graphics card."),
    Function<ListProcesses>(
        "get_all_process_info",
        "get_all_process_info(callback)\n"
        "Lists the programs that are running, and then calls callback(((path,), ...)) with the path of each."),
    Function<GetDeviceInfo>("get_device_info",
                            "get_device_info() -> tuple\n"
                            "Returns (name, system, version, kind, width, height). On the desktop, the first three are "
                            "empty, and the kind is \"windows\". The size is that of the window in pixels."),
    Function<GetDeviceModel>("get_device_model", "get_device_model() -> str\n"
                                                 "Returns \"pc\" on the desktop."),
    Function<rm::GetTotalResourceMemory>(
        "rm_total_resource_size", "rm_total_resource_size() -> bytes\n"
                                  "Returns how much memory textures and other resources use on the graphics card."),
    Function<rm::GetMemoryCopySize>("rm_total_memory_resource_size",
                                    "rm_total_memory_resource_size() -> bytes\n"
                                    "Returns how much memory their copies use outside of the graphics card."),
    Function<GetResourceSize>("rm_resource_size",
                              "rm_resource_size(type) -> bytes\n"
                              "Returns how much memory one kind of resource uses, which is an RM_ constant."),
};

constexpr Constant kConstants[] = {
    {"RM_VERTEX_BUFFER", int(rm::ResourceType::VertexBuffer)},
    {"RM_INDEX_BUFFER", int(rm::ResourceType::IndexBuffer)},
    {"RM_TEXTURE", int(rm::ResourceType::Texture)},
    {"RM_RENDER_SURFACE", int(rm::ResourceType::RenderSurface)},
};

// --- mem_profiler; without the profiler its functions do nothing

template <void (IMemProfiler::*operation)()>
void Profile() {
    if (g_interfaces.memProfiler) (g_interfaces.memProfiler->*operation)();
}
template <void (IMemProfiler::*operation)(const char *)>
void ProfileAs(const char *name) {
    if (g_interfaces.memProfiler) (g_interfaces.memProfiler->*operation)(name);
}

constexpr PyMethodDef kMemoryFunctions[] = {
    Function<ProfileAs<&IMemProfiler::Start>>("start", "start(name)\n"
                                                       "Has no effect."),
    Function<Profile<&IMemProfiler::Stop>>("stop", "stop()\n"
                                                   "Has no effect."),
    Function<ProfileAs<&IMemProfiler::Dump>>(
        "dump",
        "dump(name)\n"
        "Lets the library libheapsentry.so write a report with this name. The setting profiling/MemoryProfiler loads "
        "this library, which does not come with Kivo. Without it, no function of this module has an effect."),
    Function<Profile<&IMemProfiler::DumpLoader>>(
        "dump_loader", "dump_loader()\n"
                       "Writes how much memory each loaded model, effect, and texture has taken to Loader_Memory.xml. "
                       "Needs the setting profiling/ObjectMemory."),
    Function<Profile<&IMemProfiler::ReleaseFreeMemory>>("release_free_memory",
                                                        "release_free_memory()\n"
                                                        "Lets libheapsentry.so drop its records, and count again."),
    Function<Profile<&IMemProfiler::PrintStats>>("print_stats", "print_stats()\n"
                                                                "Lets libheapsentry.so print its statistics."),
};

} // namespace

void CreateProfilingModule() {
    PyObject *module = CreateModule(
        {.name = "profiling", .doc = "Module profiling.", .functions = kFunctions, .constants = kConstants});
    PyObject *memory = CreateModule(
        {.name = "profiling.mem_profiler", .doc = "Module profiling.mem_profiler.", .functions = kMemoryFunctions});
    if (module && memory) PyModule_AddObject(module, "mem_profiler", Ref::Share(memory).Release());
}

} // namespace kivo::python
