#pragma once

#include "lanternplay/app/CallbackTable.h"
#include "lanternplay/live/service/PlayerConfig.h"
#include "lanternplay/util/TaskService.h"

#include <ctime>

namespace kivo::lanternplay {

// Data that the session and the video link need to communicate with the live service. Set during startup, and only read
// afterwards, on any thread.
struct LiveService {
    CallbackTable &table;
    TaskService &worker; // sends reports and heartbeats
    PlayerConfig config;
    std::string sid;    // session id of the viewer, from the service
    int32_t cuteid = 0; // id of the viewer
    std::function<int64_t()> unixTime = [] { return std::time(nullptr); };
};

} // namespace kivo::lanternplay
