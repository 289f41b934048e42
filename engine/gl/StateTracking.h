#pragma once

namespace kivo::gl {

// While this is on, the commands that bind and delete objects also keep the GLStateCache of the calling thread's
// context. For the device's thread, while no other one draws.
void EnableStateTracking(bool enable);
bool IsStateTrackingEnabled();

// Reads the current context's bindings from the driver, all but those of buffers. Texture unit 0 is active afterwards.
void SyncStateCache();

// Writes a line for each tracked command: for whoever looks for a fault.
void SetCallTrace(bool trace);

} // namespace kivo::gl
