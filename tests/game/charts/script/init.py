import game3d
import playing
import profiling
import render
from playing import look, save


def scenario():
    render.set_background_color(0xff4060a0)
    game3d.show_render_info(True, 20, 500)
    game3d.show_cpu_mem_info(True, 20, 520)
    for chart in range(6):
        render.activate_chart(chart, True)
    render.set_perf_graph_area(0, 0, 10, 10)  # too early, there is no graph yet
    render.activate_perf_graph(True)
    render.set_perf_graph_curves(render.PGC_ENGINE_DISPLAY, render.PGC_HARDWARE_RENDER, render.PGC_ENGINE_LOGIC)
    yield
    render.texture("common/textures/mipmap_debug.dds", async_priority=game3d.ASYNC_LOW)
    for frame in range(45):  # the engine logs these lines once per second
        yield
    yield save("charts.png")
    print "measured:", [render.get_series_data(series) > 0 for series in (
        render.SI_FPS_LOGIC, render.SI_RENDER_TARGET_SIZE, render.SI_DEPTH_BUFFER_SIZE)], \
        render.get_perf_graph_data(render.PGC_ENGINE_LOGIC) > 0
    print "areas, lines, labels and the screen's texts are the draws:", render.get_series_data(render.SI_DP_COUNT) <= 4

    seen = yield look()
    has = lambda color, left, top, right, bottom: any(
        seen.at(x, y) == color for y in range(top, bottom) for x in range(left, right))
    print "a label:", has(0x00ff00, 23, 23, 100, 36)
    print "a curve:", has(0xff0000, 572, 130, 580, 141)
    print "a task:", has(0x00ff00, 406, 204, 600, 218)
    print "the graph is where it was:", [seen.at(x, 220) for x in range(20, 340)].count(0xffffff) > 30
    print "both lines:", has(0xffffff, 20, 500, 300, 515), has(0xffffff, 20, 520, 300, 535)

    render.set_perf_graph_area(-2 ** 31, 2 ** 31 - 1, 2 ** 31 - 1, -2 ** 31)
    render.set_perf_graph_scale(2 ** 31 - 1, 1)
    yield look(1, 1)
    render.activate_perf_graph(False)
    for chart in range(6):
        render.activate_chart(chart, False)
    game3d.show_render_info(False)
    game3d.show_cpu_mem_info(False)
    print "all gone:", set((yield look(480, 280)).pixels) == set([0x4060a0])
    render.activate_chart(render.CT_FPS, True)
    yield


def init(argument):
    pass


def start():
    playing.play(scenario())
