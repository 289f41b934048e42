#pragma once

#include "engine/kvimage/PixelFormat.h"

// Pixel formats in the numbering schemes of the outside world. An unknown one gives 0 or an empty format.
// All look-ups may run on any thread.

namespace kivo::image {

// The numbers by which scripts, render targets and the UI kit pass formats.
PixelFormat PixelFormatFromId(int id);
int PixelFormatToId(PixelFormat format);

PixelFormat FromD3DFormat(uint32_t code);
uint32_t ToD3DFormat(PixelFormat format);

// OpenGL's compressed internal formats.
PixelFormat FromGLInternalFormat(uint32_t internalFormat);
uint32_t ToGLInternalFormat(PixelFormat format);

// How OpenGL uploads an uncompressed format; false when it has no way.
bool GetGLFormat(PixelFormat format, uint32_t &glFormat, uint32_t &glType);
// Not the inverse: knows more pairs, and takes signed types like unsigned ones.
PixelFormat FromGLFormat(uint32_t glFormat, uint32_t glType);

// OpenGL ES 1 and 2 have a number of their own for half floats. Set while the renderer starts.
void UseGLESHalfFloat(bool on);

} // namespace kivo::image
