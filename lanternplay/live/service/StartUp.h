#pragma once

#include "lanternplay/live/service/Answers.h"
#include "lanternplay/live/service/LiveService.h"

// What is asked of the service before a session begins. Each waits for its answer or a stop; a failure leaves defaults.
namespace kivo::lanternplay {

// The host's; else the saved one; else a new one from the service, which is saved as it came.
std::string ObtainSid(const LiveService &service, const VideoInfo &info, std::stop_token stop);

// The service's for this file, and over them those of ImageEnhancer.conf in the folder.
ColorEnhanceConfig ObtainColorEnhanceConfig(const LiveService &service, int32_t file, const std::string &folder,
                                            std::stop_token stop);

} // namespace kivo::lanternplay
