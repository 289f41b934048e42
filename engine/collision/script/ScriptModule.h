#pragma once

namespace kivo::collision {

class IPyCollision;

// Makes the script module `collision`, once. False, with an error line, when the interpreter refuses a part of it.
bool CreateScriptModule();
IPyCollision &GetPyCollision();
// The system is about to end: what scripts have made goes before it.
void ReleaseScriptObjects();

} // namespace kivo::collision
