#include "engine/kvruvolive/RuvoLiveEvents.h"

namespace kivo::ruvolive {

static std::mutex s_mutex;
static auto &s_events = *new std::vector<RuvoLiveEvent>;

void PostRuvoLiveEvent(RuvoLiveEvent event) {
    std::lock_guard lock(s_mutex);
    s_events.push_back(std::move(event));
}

std::vector<RuvoLiveEvent> TakeRuvoLiveEvents() {
    std::lock_guard lock(s_mutex);
    return std::exchange(s_events, {});
}

} // namespace kivo::ruvolive
