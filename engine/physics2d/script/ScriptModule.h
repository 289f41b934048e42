#pragma once

namespace kivo::physics2d {

// The module `physics2d` with its three types.
void CreateScriptModule();
// The system is about to end: what scripts have made goes before it.
void ReleaseScriptObjects();

} // namespace kivo::physics2d
