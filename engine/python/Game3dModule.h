#pragma once

namespace kivo::python {

// game3d: the game, the client and the window for scripts.
void CreateGame3dModule();

} // namespace kivo::python
