#include "engine/kvmedia/MediaEvents.h"

#include "engine/framework/WorkQueue.h"

namespace kivo::media {

static auto &s_events = *new framework::WorkQueue<MediaEvent>;

void PostMediaEvent(MediaEventKind kind, MediaEvent::Payload payload) { s_events.Push({kind, std::move(payload)}); }

std::vector<MediaEvent> DrainMediaEvents() { return s_events.TakeAll(); }

} // namespace kivo::media
