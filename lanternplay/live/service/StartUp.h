#pragma once

#include "lanternplay/live/service/JsonMessages.h"
#include "lanternplay/live/service/LiveService.h"

// Requests to the service before a session starts. Each waits for the response or a stop. If it fails, it returns
// defaults.
namespace kivo::lanternplay {

// Returns the session id from the host, or else the saved one. If there is none, requests a new one from the service
// and saves it.
std::string ObtainSid(const LiveService &service, const VideoInfo &info, std::stop_token stop);

// Returns the service's settings for this file. Settings in ImageEnhancer.conf in `folder` have priority.
ColorEnhanceConfig ObtainColorEnhanceConfig(const LiveService &service, int32_t file, const std::string &folder,
                                            std::stop_token stop);

} // namespace kivo::lanternplay
