#pragma once

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/framework/Clock.h"
#include "engine/loading/RecordData.h"
#include "engine/utils/IUtils.h"

namespace kivo::world {

// The real time in milliseconds, which continues while the game is paused. For measuring work, and for what directly
// follows the player's input. Use Scene::GetClock for durations in the world, and FrameTimeControl for motion.
inline double GetRealMs() {
    const utils::IUtils *utils = common::g_interfaces.utils;
    return utils ? utils->GetTimeMs() : sys::GetTimeMs();
}

// Whether the deadline has passed and work should continue in the next frame. A replay returns what the recorded run
// has returned, so that each frame does the same amount of work.
inline bool IsPast(double deadline) { return common::RecordOrReplay(GetRealMs() > deadline); }

} // namespace kivo::world
