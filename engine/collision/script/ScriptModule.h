#pragma once

namespace kivo::collision {

class IPyCollision;

// Makes the script module `collision`, once. False, with an error line, when the interpreter refuses a part of it.
bool CreateScriptModule();
IPyCollision &GetPyCollision();
// The interpreter ends without freeing all its objects. What those own goes here, so that it counts as no leak.
void ReleaseScriptProperty();

} // namespace kivo::collision
