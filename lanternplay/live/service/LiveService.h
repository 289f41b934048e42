#pragma once

#include "lanternplay/app/CallbackTable.h"
#include "lanternplay/live/service/PlayerConfig.h"
#include "lanternplay/util/TaskService.h"

#include <ctime>

namespace kivo::lanternplay {

// What the session and the video link both need to speak to the live service. The start-up fills it in; from then on
// any thread reads it.
struct LiveService {
    CallbackTable &table;
    TaskService &worker; // carries reports and heartbeats
    PlayerConfig config;
    std::string sid;    // the viewer's session id, as the service has given it
    int32_t cuteid = 0; // the viewer
    std::function<int64_t()> unixTime = [] { return std::time(nullptr); };
};

} // namespace kivo::lanternplay
