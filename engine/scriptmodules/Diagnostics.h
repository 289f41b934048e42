#pragma once

#include "engine/game/IGame.h"
#include "engine/python/IScriptFactory.h"
#include "engine/script/Services.h"

// Functions that scripts find in game3d and in profiling.
namespace kivo::python {

template <void (game::IGame::*show)(bool, int, int)>
void ShowOverlay(bool isShown, Opt<int, 4> x, Opt<int, 10> y) {
    (Service<game::IGame>::Get().*show)(isShown, x, y);
}

inline void SetProfiling(bool on) { ScriptFactory->SetProfiling(on); }

inline constexpr PyMethodDef kShowRenderInfo =
    Function<ShowOverlay<&game::IGame::ShowRenderInfo>>("show_render_info", "show_render_info(show, x = 4, y = 10)");
inline constexpr PyMethodDef kProfiler = Function<SetProfiling>("profiler", "profiler(enable)");

} // namespace kivo::python
