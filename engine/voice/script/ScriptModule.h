#pragma once

// The script module `voice`. Under the interpreter's lock.
namespace kivo::voice {

void InitScriptModule();
// Releases the callback. Recognizers that scripts still hold are empty after this.
void ReleaseScriptModule();

} // namespace kivo::voice
