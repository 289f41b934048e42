#pragma once

namespace kivo::physics2d {

// Creates the script module `physics2d` with its three types.
void CreateScriptModule();
// Releases what scripts have created. Call before the physics system is released.
void ReleaseScriptObjects();

} // namespace kivo::physics2d
