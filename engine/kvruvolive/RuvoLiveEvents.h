#pragma once

#include <cstdint>
#include <string>
#include <vector>

// Events of the players from the library's threads, which wait here until they are passed to the scripts in the next
// tick.
namespace kivo::ruvolive {

// These values are also the indices of the callbacks.
enum RuvoLiveEventKind : int32_t {
    RUVOLIVE_EVENT_GET_VBR_LIST,
    RUVOLIVE_EVENT_ERROR,
    RUVOLIVE_EVENT_VIDEO_READY,
    RUVOLIVE_EVENT_VIDEO_COMPLETE,
    RUVOLIVE_EVENT_REPORT_STAT, // not sent by the desktop's player
    RUVOLIVE_EVENT_SEEK_COMPLETE,
    kEventKindCount
};

// Unlike an address, an id is never used twice. Otherwise a new player could get the events of an old one.
using PlayerId = uint64_t;

struct RuvoLiveEvent {
    RuvoLiveEventKind kind;
    PlayerId player;
    std::string text;               // the current bit rate's name, or a report's address
    std::vector<std::string> names; // of all bit rates
};

// Can be called until the very end of the process.
void PostRuvoLiveEvent(RuvoLiveEvent event);
// Returns everything that was posted since the last call, in order.
std::vector<RuvoLiveEvent> TakeRuvoLiveEvents();

} // namespace kivo::ruvolive
