#pragma once

#include "engine/kvimage/PixelFormat.h"

// Converts pixel formats to the codes of other systems, and back. Returns 0 or an empty format for unknown ones.
// Thread-safe.

namespace kivo::image {

// The numbers that scripts, render targets, and the UI use for formats.
PixelFormat PixelFormatFromId(int id);
int PixelFormatToId(PixelFormat format);

PixelFormat FromD3DFormat(uint32_t code);
uint32_t ToD3DFormat(PixelFormat format);

// OpenGL's compressed internal formats.
PixelFormat FromGLInternalFormat(uint32_t internalFormat);
uint32_t ToGLInternalFormat(PixelFormat format);

// Returns the parameters to upload an uncompressed format to OpenGL. False if that is not possible.
bool GetGLFormat(PixelFormat format, uint32_t &glFormat, uint32_t &glType);
// Not the exact inverse of GetGLFormat: accepts more pairs, and treats signed types like unsigned ones.
PixelFormat FromGLFormat(uint32_t glFormat, uint32_t glType);

// OpenGL ES 1 and 2 use a different code for half floats. Set when the renderer starts.
void UseGLESHalfFloat(bool on);

} // namespace kivo::image
