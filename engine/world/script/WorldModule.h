#pragma once

namespace kivo::collision {
class IPyCollision;
}

namespace kivo::world {

class IPyWorld;
class World;

// Creates the script module `world`. Only the first call does anything. If the interpreter fails to create a part of
// the module, logs that and leaves out the rest.
void CreateWorldModule();
IPyWorld &GetPyWorld();
// Null without the collision module.
void SetPyCollision(collision::IPyCollision *pyCollision);

// Call before the world shuts down. Scripts may still run for a while, but they cannot create anything in the world
// anymore.
void CloseWorldModule();
// Called by CloseWorldModule. Makes every world.track invalid.
void DropScriptTracks();
// Called first by initializers. Raises an exception after CloseWorldModule.
World &RequireWorld();

} // namespace kivo::world
