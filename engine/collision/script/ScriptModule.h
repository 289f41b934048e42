#pragma once

namespace kivo::collision {

class IPyCollision;

// Creates the script module `collision`, unless it exists already. Logs an error and returns false if that fails.
bool CreateScriptModule();
IPyCollision &GetPyCollision();
// Releases what scripts have created. Call before the collision system is released.
void ReleaseScriptObjects();

} // namespace kivo::collision
