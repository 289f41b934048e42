#pragma once

#include "engine/gl/GLInterface.h"

namespace kivo::gl {

// The words that one shading language has for another's.
struct Dialect {
    const char *version; // its first line
    const char *vertexInput;
    const char *vertexOutput;
    const char *fragmentInput;
    const char *colorDeclaration;
    const char *color;
};
// That of a kind of OpenGL; null when it has no shaders. Where there are two, effects say which.
const Dialect *GetDialect(GLInterface kind, bool isNewer = true);

// Tries the current context for the faults that GLCaps tells of.
void ProbeDriver(GLInterface kind, GLCaps &caps);

} // namespace kivo::gl
