#pragma once

// The script module `ruvolive`. Main thread, under the interpreter's lock.
namespace kivo::ruvolive {

void InitRuvoLiveModule();
// Calls the scripts' callbacks for everything that has been posted.
void DispatchRuvoLiveEvents();
// After this, no callback is called. Scripts keep the players that they hold.
void DropPlayerCallbacks();

} // namespace kivo::ruvolive
