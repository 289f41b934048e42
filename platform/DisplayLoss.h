#pragma once

namespace platform {

// Sets a function that is called if the program loses its display: the user logs out, the X server fails, or a remote
// connection breaks. The function runs on a separate thread. Set it before creating the first window. A new function
// replaces the old one.
//
// Then, the program gets a quit message, whether there is a function or not. If it does not react, because a driver
// still waits for the display, it is ended within five seconds; if it hangs while it shuts down, within fifteen.
void OnDisplayLoss(void (*callback)());

} // namespace platform
