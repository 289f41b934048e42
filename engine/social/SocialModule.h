#pragma once

// The script module `social`. Main thread, under the interpreter's lock.
namespace kivo::social {

void CreateScriptModule();
// Passes the library's results to the scripts' callbacks. Call once per frame.
void DispatchSdkEvents();
// Releases the share callback and the channel object.
void ReleaseScriptObjects();

} // namespace kivo::social
