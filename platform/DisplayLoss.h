#pragma once

namespace platform {

// The desktop may go while a program runs: its user logs out, the X server fails, a remote connection breaks. The
// program then ends as if it had been told to. One that does not hear it, because a driver still waits for the desktop,
// is ended within five seconds, and one that hangs later within fifteen.
//
// `tell` is called first, on another thread than the windows'. Set it before the first window; one replaces the other.
void OnDisplayLoss(void (*tell)());

} // namespace platform
