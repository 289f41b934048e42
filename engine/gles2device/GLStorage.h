#pragma once

#include "engine/gl/GL.h"
#include "engine/kvimage/PixelFormat.h"

// What textures and renderbuffers have in common.

namespace kivo::device {

// How OpenGL takes the pixels of an uncompressed format, and how this driver keeps them.
struct PixelLayout {
    gl::GLenum format = 0; // of uploads, with its type
    gl::GLenum type = 0;
    gl::GLenum internal = 0; // for glTexImage; 0: the driver does not keep such pixels
    gl::GLenum sized = 0;    // the same for glTexStorage and renderbuffers; 0: there is none
};

// False when OpenGL has no such pixels at all.
bool GetPixelLayout(image::PixelFormat format, PixelLayout &layout);
// What the driver keeps the pixels of a compressed format as; 0 when it does not take them.
gl::GLenum FindCompressedFormat(image::PixelFormat format);
// For a driver that does not keep D24S8: the best depth that it does keep. False for all other formats, and when there
// is none.
bool FallBackFromD24S8(image::PixelFormat &format, PixelLayout &layout);

// What OpenGL has to say to this work, and to nothing before it.
template <class Work>
gl::GLenum GetErrorOf(Work work) {
    while (gl::glGetError() != gl::GL_NO_ERROR) {
    }
    work();
    return gl::glGetError();
}

} // namespace kivo::device
