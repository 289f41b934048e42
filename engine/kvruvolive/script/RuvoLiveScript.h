#pragma once

// The script module `ruvolive`. Main thread, under the interpreter's lock.
namespace kivo::ruvolive {

void InitRuvoLiveModule();
// Calls the scripts back for all that has been posted.
void DispatchRuvoLiveEvents();
// No script is called after it; the players that scripts still hold stay theirs.
void DropPlayerCallbacks();

} // namespace kivo::ruvolive
