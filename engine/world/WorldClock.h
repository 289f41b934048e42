#pragma once

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/framework/Clock.h"
#include "engine/utils/IUtils.h"

namespace kivo::world {

// The milliseconds of IUtils, by which fades and triggers run; the machine's in a program without that service.
inline double GetClockMs() {
    const utils::IUtils *utils = common::g_interfaces.utils;
    return utils ? utils->GetTimeMs() : sys::GetTimeMs();
}

} // namespace kivo::world
