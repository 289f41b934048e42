#pragma once

namespace kivo::world2d {

class IPyWorld2d;

// Creates the script module `world2d`. If a type cannot be added, logs an error and leaves it out.
void CreateScriptModule();
IPyWorld2d &GetPyWorld2d();
// Call before the 2D world is shut down. All script objects release their 2D objects, and raise an error when they are
// used afterwards.
void ReleaseScriptObjects();

} // namespace kivo::world2d
