#pragma once

namespace kivo::world2d {

class IPyWorld2d;

// Makes the script module `world2d`. A type that the interpreter refuses is logged and left out.
void CreateScriptModule();
IPyWorld2d &GetPyWorld2d();
// The 2D world is about to end: every script object lets go of its 2D object, and raises from then on.
void ReleaseScriptObjects();

} // namespace kivo::world2d
