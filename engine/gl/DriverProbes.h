#pragma once

#include "engine/gl/GLInterface.h"

namespace kivo::gl {

// Keywords and declarations that differ between versions of the shading language.
struct Dialect {
    const char *version; // first line of the shader
    const char *vertexInput;
    const char *vertexOutput;
    const char *fragmentInput;
    const char *colorDeclaration;
    const char *color;
};
// Returns null if this kind of OpenGL has no shaders. If it has two shading languages, `isNewer` chooses one.
const Dialect *GetDialect(GLInterface kind, bool isNewer = true);

// Tests the current context for driver bugs, and sets the BUG_ members of `caps`.
void ProbeDriver(GLInterface kind, GLCaps &caps);

} // namespace kivo::gl
