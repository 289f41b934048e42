#pragma once

#include "engine/gl/Formats.h"

// What phones and tablets need and desktops do not: OpenGL ES with its extensions, and drivers with limits of their
// own. No such device can come up here. All of this waits for one.

namespace kivo::gl {

struct Dialect;
struct GLContextParams;

// OpenGL ES 1 and 2, which lack most of what came with 3.
inline bool IsFirstES(GLInterface kind) { return kind == GLInterface::GLES1 || kind == GLInterface::GLES2; }
inline bool IsFirstES() { return IsFirstES(GetGLInterface()); }

// Their commands, as LoadEntryPoints loads those of desktops.
inline bool LoadGLES1EntryPoints() { return false; }
inline bool LoadGLES2EntryPoints() { return false; }
inline bool LoadGLES3EntryPoints() { return false; }

// The main context of a device that has no other; 0, with errors in the log, when there is none either.
uint32_t CreateFirstESContext(GLContextParams params);

// What each kind has without an extension.
GLCaps GetMobileCaps(GLInterface kind);

// The language of its shaders. OpenGL ES 3 has two: effects ask for the newer one. Null without shaders.
const Dialect *GetMobileDialect(GLInterface kind, bool isNewer);

// BuildFormatTable for them.
FormatTable BuildMobileFormatTable(GLInterface kind, const GLCaps &caps, bool sizedStorage);

// Old ones want powers of two. False, with an error in the log, when the driver takes no texture of this size.
bool IsTextureSizeSupported(uint32_t width, uint32_t height, uint32_t levelCount);

// Such a driver keeps all blended triangles of a frame, until it runs out of memory.
bool GathersBlendedDraws(const char *renderer);
class BlendedVertices {
public:
    // After each blended draw. Sends them off before they are too many.
    void Add(uint32_t count);

private:
    uint32_t count_ = 0; // since the last flush
};

} // namespace kivo::gl
