#include "engine/game/loader/AsyncLoader.h"
#include "engine/game/record/EventRecorderNull.h"
#include "engine/rm/ResourceMemory.h"
#include "engine/utils/Utils.h"
#include "engine/utils/profiling/ICharts.h"
#include "engine/utils/profiling/IPerfSystem.h"
#include "engine/utils/xml/XmlDoc.h"
#include "tests/engine/python/Host.h"

using namespace kivo;
using namespace kivo::tests;
using common::g_interfaces;

namespace {

// Charts that record their calls.
struct Charts final : utils::IChart, utils::IPerfGraph, utils::IChartMgr {
    void SetArea(int x, int y, int width, int height) override { area = {x, y, width, height}; }
    void SetScale(int range, int grid) override { scale = {range, grid}; }
    void SetVisibleMask(uint32_t mask) override { visible = mask; }
    void SetScaleStep(int) override {}
    void ShowTimer(const char *, bool) override {}
    utils::IChart &GetChart() override { return *this; }
    void SetActive(bool active) override { isActive = active; }
    bool IsActive() const override { return isActive; }
    void Activate(int chart, bool active) override { activated.emplace_back(chart, active); }
    bool IsActive(int) const override { return false; }
    void SampleAll() override {}
    void DrawAll(utils::IChartPainter &) override {}
    float GetLastValue(int) const override { return 0; }

    std::vector<int> area, scale;
    uint32_t visible = 0;
    bool isActive = false;
    std::vector<std::pair<int, bool>> activated;
};

struct ChartUtils final : utils::Utils {
    utils::IPerfGraph *GetPerfGraph() const override { return &charts; }
    utils::IChartMgr *GetChartMgr() const override { return &charts; }
    mutable Charts charts;
};

// A profiler with one timer and one counter.
struct PerfSystem final : utils::IPerfSystem {
    struct Timer final : utils::IPerfTimer {
        const char *GetName() const override { return "Render"; }
        IPerfTimer *GetParent() const override { return nullptr; }
        utils::PerfValue GetValue() const override { return none; }
        utils::PerfValue GetLastValue() const override { return last; }
        void Start() override {}
        void Stop() override {}
        utils::PerfValue none, last{7.5, 0.5};
    } timer;
    struct Counter final : utils::IPerfCounter {
        const char *GetName() const override { return "Triangles"; }
        utils::IPerfTimer *GetParent() const override { return nullptr; }
        utils::PerfValue GetValue() const override { return none; }
        utils::PerfValue GetLastValue() const override { return last; }
        void Add(double, double) override {}
        utils::PerfValue none, last{12, 3};
    } counter;

    void SetEnabled(bool) override {}
    bool IsEnabled() const override { return true; }
    utils::IPerfTimer *GetTimer(const char *) override { return nullptr; }
    utils::IPerfTimer *FindTimer(const char *name) override {
        return name == std::string_view("Render") ? &timer : nullptr;
    }
    utils::IPerfCounter *GetCounter(const char *) override { return nullptr; }
    utils::IPerfCounter *FindCounter(const char *name) override {
        return name == std::string_view("Triangles") ? &counter : nullptr;
    }
    void BeginFrame() override {}
    void EndFrame() override {}
    void AfterFrame() override {}
    void AddListener(utils::IPerfListener *) override {}
    void Mark(int, int, const char16_t *) override {}
    void SetMainThread(uint32_t) override {}
};

class ProfilingModule : public testing::Test {
protected:
    ProfilingModule() { EXPECT_EQ(Execute("import profiling"), ""); }

    CapturedLog log_;
};

} // namespace

TEST_F(ProfilingModule, ReadsTimersAndCountersOfTheLastFrame) {
    PerfSystem system;
    g_interfaces.perfSystem = &system;
    EXPECT_EQ(Evaluate("profiling.get_timer_data('Render'), profiling.get_counter_data('Triangles')"), "(7.0, 12.0)");
    EXPECT_EQ(Evaluate("profiling.get_timer_data('x'), profiling.get_counter_data('y')"), "(0.0, 0.0)");
    g_interfaces.perfSystem = nullptr;
    EXPECT_TRUE(log_.Has("Invalid timer name: x"));
    EXPECT_TRUE(log_.Has("Invalid counter name: y"));
    EXPECT_EQ(Evaluate("profiling.get_timer_data('Render')"), "0.0");
}

TEST_F(ProfilingModule, ControlsTheCharts) {
    ChartUtils utils;
    g_interfaces.utils = &utils;
    EXPECT_EQ(Execute("profiling.activate_timer_graph(True)\n"
                      "profiling.set_timer_graph_area(1, 2, 3, 4)\n"
                      "profiling.set_timer_graph_scale(24, 3)\n"
                      "profiling.set_timer_graph_curves(0, 17)\n"
                      "profiling.activate_counter_graph(5, True)\n"),
              "");
    ExpectResults({
        {"profiling.set_timer_graph_curves(1, 'x')", "TypeError: Invalid curve type: #1"},
        {"profiling.set_timer_graph_curves(1, 20)", "ValueError: Invalid chart type: #20"},
        {"profiling.set_timer_graph_curves(-1)", "ValueError: Invalid chart type: #-1"},
        {"profiling.activate_counter_graph(6, True)", "ValueError: Invalid chart type: 6"},
    });
    g_interfaces.utils = nullptr;
    EXPECT_EQ(Execute("profiling.activate_timer_graph(True); profiling.activate_counter_graph(0, True)"), "");

    EXPECT_TRUE(utils.charts.isActive);
    EXPECT_EQ(utils.charts.area, (std::vector{1, 2, 3, 4}));
    EXPECT_EQ(utils.charts.scale, (std::vector{24, 3}));
    EXPECT_EQ(utils.charts.visible, 0x20001u);
    EXPECT_EQ(utils.charts.activated, (std::vector{std::pair(5, true)}));
}

TEST_F(ProfilingModule, ReportsDeviceMemory) {
    rm::AddResourceMemory(rm::ResourceType::Texture, 100);
    rm::AddMemoryCopy(7);
    ExpectResults({
        {"profiling.rm_resource_size(profiling.RM_TEXTURE), profiling.rm_resource_size(0)", "(100, 0)"},
        {"profiling.rm_total_resource_size(), profiling.rm_total_memory_resource_size()", "(100, 7)"},
        {"profiling.rm_resource_size(5)", "SystemError: failed without an exception"},
        {"profiling.rm_resource_size(-1)", "SystemError: failed without an exception"},
    });
    rm::ResetResourceMemory();
}

TEST_F(ProfilingModule, ListsRunningProgramsInALaterFrame) {
    ScriptGame &game = Host::Get().game;
    std::atomic<int> frame = 0;
    game::AsyncLoader loader(frame);
    game::EventRecorderNull recorder;
    loader.Init(recorder, {});
    g_interfaces.asyncLoader = &loader;
    EXPECT_EQ(Execute("lists = []\nprofiling.get_all_process_info(lists.append)"), "");
    EXPECT_EQ(Evaluate("lists"), "[]");
    ASSERT_EQ(game.events.size(), 1u);
    while (!game.events.empty()) game.RunEvents();
    EXPECT_EQ(Evaluate("len(lists), any('test_scriptmodules' in path for path, in lists[0])"), "(1, True)");
    g_interfaces.asyncLoader = nullptr;
}

TEST_F(ProfilingModule, WorksWithoutProfilers) {
    ExpectResults({
        {"profiling.mem_profiler.start('x'), profiling.mem_profiler.dump_loader()", "(None, None)"},
        {"profiling.get_video_card_name(), profiling.get_device_model()", "('', 'pc')"},
        {"profiling.get_cpu_count() > 0, type(profiling.get_system_total_mem())", "(True, <type 'long'>)"},
    });
}
