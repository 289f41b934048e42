#pragma once

// The script module `voice`. Under the interpreter's lock.
namespace kivo::voice {

void InitScriptModule();
// Lets go of the callback; the recognisers that scripts still hold are empty from here on.
void ReleaseScriptModule();

} // namespace kivo::voice
