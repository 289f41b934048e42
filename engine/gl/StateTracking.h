#pragma once

namespace kivo::gl {

// While this is enabled, GL functions that bind or delete objects also update the GLStateCache of the calling thread's
// context. Call on the device's thread, while no other thread draws.
void EnableStateTracking(bool enable);
bool IsStateTrackingEnabled();

// Reads the current context's bindings from the driver, except buffer bindings. Makes texture unit 0 active.
void SyncStateCache();

// Logs every call of a tracked function, for debugging.
void SetCallTrace(bool trace);

} // namespace kivo::gl
