#pragma once

#include "engine/script/Ref.h"

#include <functional>

// Script callbacks for the ends of animations and the frames of sprites. Each is an event of the game that watches a
// counter, and fires when the counter has changed. So callbacks are never called during an update.
namespace kivo::world2d {

struct CountEventSource {
    const char *typeName;
    const void *owner;
    uint32_t topic = 0;                 // distinguishes the events of one owner
    std::function<uint32_t()> getCount; // keeps a reference to the owner
};

// The event calls callback(self, data), and keeps references to all three. `data` may be null.
void RegisterCountEvent(CountEventSource source, PyObject *callback, PyObject *self, PyObject *data, bool multiple);
// Removes the events with this callback, or with any callback if it is null. Returns false if there were none. May run
// script code.
bool UnregisterCountEvents(const void *owner, uint32_t topic, PyObject *callback);

// Raises an error if `callback` cannot be called. Null is allowed.
void RequireCallback(PyObject *callback);

} // namespace kivo::world2d
