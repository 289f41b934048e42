#pragma once

namespace kivo::collision {
class IPyCollision;
}

namespace kivo::world {

class IPyWorld;
class World;

// Makes the script module `world`, once. When the interpreter refuses a part of it, that is logged and the module goes
// without the rest.
void CreateWorldModule();
IPyWorld &GetPyWorld();
// Null without the collision module.
void SetPyCollision(collision::IPyCollision *pyCollision);

// The world is about to end. Scripts may run for a while yet, and must not put anything new into it.
void CloseWorldModule();
// Part of that: every world.track is dead from here on.
void DropScriptTracks();
// What initialisers begin with: raises from then on.
World &RequireWorld();

} // namespace kivo::world
