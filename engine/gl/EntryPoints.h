#pragma once

#include "engine/gl/GLInterface.h"

#include <string_view>

// Sets and clears the function pointers in GL.h. Call on the thread that creates the main context, before other threads
// draw.

namespace kivo::gl {

// Loads all functions that the current context's version and extensions provide, and sets all others to null. Returns
// false if there is no context.
bool LoadEntryPoints();
void ResetEntryPoints();

// Loads an extension of a mobile driver: sets its capability in `caps`, and stores its functions under the names that
// the engine uses. Only logs the name if the extension is unknown.
void LoadExtension(std::string_view name, GetProcFunction getProc, GLCaps &caps);

} // namespace kivo::gl
