/*
 * Hands player events from one thread to another through a single queue. The queue is allocated
 * and never deleted, so no static destructor can remove it while a library thread still posts
 * during exit.
 */
#include "engine/kvruvolive/RuvoLiveEvents.h"

#include "engine/framework/WorkQueue.h"

namespace kivo::ruvolive {

static auto &s_events = *new framework::WorkQueue<RuvoLiveEvent>;

void PostRuvoLiveEvent(RuvoLiveEvent event) { s_events.Push(std::move(event)); }

std::vector<RuvoLiveEvent> TakeRuvoLiveEvents() { return s_events.TakeAll(); }

} // namespace kivo::ruvolive
