#pragma once

#include "engine/gl/GLInterface.h"

namespace kivo::gl {

// Tries the current context for the faults that GLCaps tells of.
void ProbeDriver(GLInterface kind, GLCaps &caps);

} // namespace kivo::gl
