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
    Function<&IGame::SetFrameRate>("set_frame_rate", "set_frame_rate(fps) -> bool"),
    Function<GetLong<&IGame::GetFrameRate>>("get_frame_rate", "get_frame_rate() -> int"),
    Function<&IGame::SetSleepFrame>("set_sleep_frame", "set_sleep_frame(frame) -> bool; draws every frame-th frame"),
    Function<&IGame::StopWorldRender>("stop_world_render", "stop_world_render(flag)"),
    Function<&IGame::SetSceneDeltaTime>("set_scene_delta_time", "set_scene_delta_time(milliseconds)"),
    Function<GetLong<&IGame::GetFrameCount>>("get_frame_count", "get_frame_count() -> int"),
    Function<&IGame::GetFrameDelta>("get_frame_delta", "get_frame_delta() -> milliseconds"),
    Function<SetGlobalSpeedRate>("set_global_speed_rate", "set_global_speed_rate(speed, index = 0); one of 3 factors"),
    Function<&IGame::GetGlobalSpeedRate>("get_global_speed_rate", "get_global_speed_rate() -> float"),
    Function<&IGame::SetDelayExecSpeedRate>("set_delay_exec_speed_rate", "set_delay_exec_speed_rate(speed)"),
    Function<&IGame::SetPausedExitTime>("set_paused_exit_time", "set_paused_exit_time(seconds); 0 for never"),
    Function<&IGame::ShowErrorHint>("show_error_hint", "show_error_hint(show); in the window's title"),
    kShowRenderInfo,
    Function<ShowOverlay<&IGame::ShowCpuMemInfo>>("show_cpu_mem_info", "show_cpu_mem_info(show, x = 4, y = 10)"),
    kProfiler,
    Function<SetCycleDetection>("set_cycle_detect", "set_cycle_detect(enable); looks for broken objects every frame"),
};

} // namespace

FunctionTable FrameFunctions() { return kFunctions; }

} // namespace kivo::python::game3d
