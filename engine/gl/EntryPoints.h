#pragma once

#include "engine/gl/GLInterface.h"

#include <string_view>

// Fills and empties the pointers of GL.h. For the thread that makes the main context, before others draw.

namespace kivo::gl {

// All commands that the current context's version and extensions have; the others become null. False without a context.
bool LoadEntryPoints();
void ResetEntryPoints();

// Notes what an extension of a mobile driver brings: its capability, and its commands under the names by which the
// engine calls them. An unknown extension is only logged.
void LoadExtension(std::string_view name, GetProcFunction getProc, GLCaps &caps);

} // namespace kivo::gl
