# The game reads what the engine measures about its own frames.
import time

import game3d
import profiling
import render


def init(argument):
    profiling.profiler(True)


def start():
    profiling.activate_counter_graph(0, True)
    profiling.activate_timer_graph(True)
    render.logic = work


def work():
    time.sleep(0.004)
    rate = profiling.get_logic_rate()
    if rate == 0 or rate != profiling.get_counter_data("FrameProfile_LogicRate"):
        return # the engine restarts its measurements now and then
    print "the logic takes its time:", 4 <= profiling.get_timer_data("Update") < 4000
    print "drawing too:", profiling.get_timer_data("Render") > 0
    print "in the table:", open("memory_info.csv").readline()[5:] # after the name of the first column
    print "unknown:", profiling.get_timer_data("Lunch"), profiling.get_counter_data("Lunch")
    profiling.profiler(False)
    render.logic = None
    game3d.exit()
