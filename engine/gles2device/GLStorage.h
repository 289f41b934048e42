#pragma once

#include "engine/gl/GL.h"
#include "engine/kvimage/PixelFormat.h"

// Pixel formats of textures and renderbuffers.

namespace kivo::device {

// How OpenGL reads the pixels of an uncompressed format, and how this driver stores them.
struct PixelLayout {
    gl::GLenum format = 0; // format and type of uploaded pixels
    gl::GLenum type = 0;
    gl::GLenum internal = 0; // for glTexImage; 0: not supported by the driver
    gl::GLenum sized = 0;    // for glTexStorage and renderbuffers; 0: not supported
};

// Returns false if OpenGL does not know this pixel format.
bool GetPixelLayout(image::PixelFormat format, PixelLayout &layout);
// Returns the internal format for a compressed format, or 0 if the driver does not support it.
gl::GLenum FindCompressedFormat(image::PixelFormat format);
// If the driver does not support D24S8, chooses the best depth format that it does support. Returns false for any other
// format, or if there is none.
bool FallBackFromD24S8(image::PixelFormat &format, PixelLayout &layout);

// Returns the GL error that `work` causes. Ignores earlier errors.
template <class Work>
gl::GLenum GetErrorOf(Work work) {
    while (gl::glGetError() != gl::GL_NO_ERROR) {
    }
    work();
    return gl::glGetError();
}

} // namespace kivo::device
