#pragma once

namespace kivo::python {

// Creates the module game3d: the game, the client and the window for scripts. Its functions are in
// engine/scriptmodules/game3d.
void CreateGame3dModule();

} // namespace kivo::python
