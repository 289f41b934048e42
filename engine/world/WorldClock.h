#pragma once

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/framework/Clock.h"
#include "engine/loading/RecordData.h"
#include "engine/utils/IUtils.h"

namespace kivo::world {

// The real time in milliseconds, which goes on while the game rests. It measures work, and what the player sees of his
// own doing. What lasts in the world goes by Scene::GetClock, and what moves by FrameTimeControl.
inline double GetRealMs() {
    const utils::IUtils *utils = common::g_interfaces.utils;
    return utils ? utils->GetTimeMs() : sys::GetTimeMs();
}

// Whether work had better go on in the next frame. A replay does as much of it in each frame as the recorded run.
inline bool IsPast(double deadline) { return common::AnswerAsRecorded(GetRealMs() > deadline); }

} // namespace kivo::world
