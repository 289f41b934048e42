#pragma once

namespace kivo::python {

// game3d: the game, the client and the window for scripts. Its functions stand in engine/scriptmodules/game3d.
void CreateGame3dModule();

} // namespace kivo::python
