#include "engine/game/IGame.h"
#include "engine/script/Services.h"
#include "engine/scriptmodules/CycleDetection.h"
#include "engine/scriptmodules/Diagnostics.h"
#include "engine/scriptmodules/game3d/Functions.h"

namespace kivo::python::game3d {

namespace {

using game::IGame;

template <int (IGame::*get)() const>
Long GetLong() {
    return {(Service<IGame>::Get().*get)()};
}

void SetGlobalSpeedRate(float speed, Opt<int> index) { Service<IGame>::Get().SetGlobalSpeedRate(speed, index); }

constexpr PyMethodDef kFunctions[] = {
    Function<&IGame::SetFrameRate>("set_frame_rate", "set_frame_rate(fps) -> bool\n"
                                                     "Sets how many frames per second the scripts and the world run "
                                                     "at, from 1 to 240. Returns False for less than 1."),
    Function<GetLong<&IGame::GetFrameRate>>(
        "get_frame_rate",
        "get_frame_rate() -> int\n"
        "Returns the number of frames per second that the game is set to. profiling.get_logic_rate() measures it."),
    Function<&IGame::SetSleepFrame>("set_sleep_frame",
                                    "set_sleep_frame(frame) -> bool\n"
                                    "Draws only every frame-th frame, to save power. 0 draws all of them."),
    Function<&IGame::StopWorldRender>("stop_world_render", "stop_world_render(flag)\n"
                                                           "If True, the world is no longer drawn, but the UI is."),
    Function<&IGame::SetSceneDeltaTime>(
        "set_scene_delta_time",
        "set_scene_delta_time(milliseconds)\n"
        "Makes every frame count as this long in scenes, however long it takes. 0 measures the time again."),
    Function<GetLong<&IGame::GetFrameCount>>("get_frame_count", "get_frame_count() -> int\n"
                                                                "Returns the number of frames since the game started."),
    Function<&IGame::GetFrameDelta>("get_frame_delta", "get_frame_delta() -> milliseconds\n"
                                                       "Returns the length of the last frame. Multiply speeds by it, "
                                                       "so that movement does not depend on the frame rate."),
    Function<SetGlobalSpeedRate>("set_global_speed_rate",
                                 "set_global_speed_rate(speed, index = 0)\n"
                                 "Sets the speed of the world: 1 is normal, 0 pauses it. Scripts, sounds, and the UI "
                                 "continue. There are three factors, with the indexes 0 to 2, which are multiplied."),
    Function<&IGame::GetGlobalSpeedRate>("get_global_speed_rate",
                                         "get_global_speed_rate() -> float\n"
                                         "Returns the speed of the world, which is the product of all factors."),
    Function<&IGame::SetDelayExecSpeedRate>(
        "set_delay_exec_speed_rate",
        "set_delay_exec_speed_rate(speed)\n"
        "Sets a factor for the speed at which the time of delay_exec passes, if it was called with scaled = True. 1 is "
        "normal."),
    Function<&IGame::SetPausedExitTime>("set_paused_exit_time",
                                        "set_paused_exit_time(seconds)\n"
                                        "For hand-held devices. Ends the game after this time in the background. 0 "
                                        "never ends it."),
    Function<&IGame::ShowErrorHint>("show_error_hint",
                                    "show_error_hint(show)\n"
                                    "If True, the number of errors and warnings replaces the title of the window. If "
                                    "False, the title stays as it is, until you call set_window_title."),
    kShowRenderInfo,
    Function<ShowOverlay<&IGame::ShowCpuMemInfo>>("show_cpu_mem_info",
                                                  "show_cpu_mem_info(show, x = 4, y = 10)\n"
                                                  "For hand-held devices. On the desktop, the line has no values."),
    kProfiler,
    Function<SetCycleDetection>("set_cycle_detect",
                                "set_cycle_detect(enable)\n"
                                "Checks in every frame whether native code has damaged script objects, and logs the "
                                "first one. Slow; for developers of the engine."),
};

} // namespace

FunctionTable FrameFunctions() { return kFunctions; }

} // namespace kivo::python::game3d
