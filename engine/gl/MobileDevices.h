#pragma once

#include "engine/gl/Formats.h"

// Support for OpenGL ES on phones and tablets. It is not in use yet: on this platform no OpenGL ES context can be
// created.

namespace kivo::gl {

struct Dialect;
struct GLContextParams;

// Returns true for OpenGL ES 1 and 2, which lack most features of version 3.
inline bool IsFirstES(GLInterface kind) { return kind == GLInterface::GLES1 || kind == GLInterface::GLES2; }
inline bool IsFirstES() { return IsFirstES(GetGLInterface()); }

// The counterparts of LoadEntryPoints.
inline bool LoadGLES1EntryPoints() { return false; }
inline bool LoadGLES2EntryPoints() { return false; }
inline bool LoadGLES3EntryPoints() { return false; }

// Creates an OpenGL ES 2 main context if no other one is available. Returns 0 and logs errors if this also fails.
uint32_t CreateFirstESContext(GLContextParams params);

// Capabilities that each kind of OpenGL ES has without extensions.
GLCaps GetMobileCaps(GLInterface kind);

// Returns null if there are no shaders. OpenGL ES 3 has two shading languages; `isNewer` chooses the newer one.
const Dialect *GetMobileDialect(GLInterface kind, bool isNewer);

// The counterpart of BuildFormatTable.
FormatTable BuildMobileFormatTable(GLInterface kind, const GLCaps &caps, bool sizedStorage);

// Old devices only support powers of two. Returns false and logs an error if the driver does not support this size.
bool IsTextureSizeSupported(uint32_t width, uint32_t height, uint32_t levelCount);

// Returns true for drivers that keep all blended triangles of a frame until they run out of memory.
bool GathersBlendedDraws(const char *renderer);
class BlendedVertices {
public:
    // Call after each blended draw. Flushes before there are too many vertices.
    void Add(uint32_t count);

private:
    uint32_t count_ = 0; // vertices since the last flush
};

} // namespace kivo::gl
