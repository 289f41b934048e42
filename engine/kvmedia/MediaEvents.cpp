#include "engine/kvmedia/MediaEvents.h"

#include <mutex>
#include <utility>

namespace kivo::media {

static std::mutex s_mutex;
static std::vector<MediaEvent> s_events;

void PostMediaEvent(MediaEventKind kind, MediaEvent::Payload payload) {
    std::lock_guard lock(s_mutex);
    s_events.push_back({kind, std::move(payload)});
}

std::vector<MediaEvent> DrainMediaEvents() {
    std::lock_guard lock(s_mutex);
    return std::exchange(s_events, {});
}

} // namespace kivo::media
