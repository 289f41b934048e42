#pragma once

namespace kivo::physics2d {

// The module `physics2d` with its three types.
void CreateScriptModule();

} // namespace kivo::physics2d
