#pragma once

#include "engine/script/Ref.h"

#include <functional>

// Scripts' callbacks for the ends of animations and the frames of sprites. Each is an event of the game that watches a
// counter and fires when that has changed, so nothing is called from within an update, and a counter that stands still
// calls nobody.
namespace kivo::world2d {

struct CountEventSource {
    const char *typeName;
    const void *owner;
    uint32_t topic = 0;                 // among the owner's events
    std::function<uint32_t()> getCount; // holds the owner
};

// It calls callback(self, data), and holds all three. `data` may be null.
void RegisterCountEvent(CountEventSource source, PyObject *callback, PyObject *self, PyObject *data, bool multiple);
// Those with that callback, or with any for null. False when there were none. May run script code.
bool UnregisterCountEvents(const void *owner, uint32_t topic, PyObject *callback);

// Raises for what cannot be called; null passes.
void RequireCallback(PyObject *callback);

} // namespace kivo::world2d
