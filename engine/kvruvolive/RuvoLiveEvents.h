#pragma once

#include <cstdint>
#include <string>
#include <vector>

// What has happened to the players, on the library's threads, until the scripts hear of it in their next tick.
namespace kivo::ruvolive {

// They number the callbacks.
enum RuvoLiveEventKind : int32_t {
    RUVOLIVE_EVENT_GET_VBR_LIST,
    RUVOLIVE_EVENT_ERROR,
    RUVOLIVE_EVENT_VIDEO_READY,
    RUVOLIVE_EVENT_VIDEO_COMPLETE,
    RUVOLIVE_EVENT_REPORT_STAT, // the desktop's player has none
    RUVOLIVE_EVENT_SEEK_COMPLETE,
    kEventKindCount
};

// Never given twice, as an address would be: a new player must not hear what was meant for an old one.
using PlayerId = uint64_t;

struct RuvoLiveEvent {
    RuvoLiveEventKind kind;
    PlayerId player;
    std::string text;               // the current bit rate's name, or a report's address
    std::vector<std::string> names; // of all bit rates
};

// Until the very end of the process.
void PostRuvoLiveEvent(RuvoLiveEvent event);
// All that were posted since the last call, in their order.
std::vector<RuvoLiveEvent> TakeRuvoLiveEvents();

} // namespace kivo::ruvolive
