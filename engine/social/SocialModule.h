#pragma once

// The script module `social`. Main thread, under the interpreter's lock.
namespace kivo::social {

void CreateScriptModule();
// Hands what the library has answered to the scripts' callbacks. Once a frame.
void DispatchSdkEvents();
// The share callback and the channel object.
void ReleaseScriptObjects();

} // namespace kivo::social
