#pragma once

#include <cstddef>
#include <cstdint>

// OpenGL as the engine calls it. Every GL function is a function pointer of the same name, and every GL constant is a
// C++ constant.
//
//     gl::glBindTexture(gl::GL_TEXTURE_2D, texture);
//
// The pointers are only set while there is a context (see GLContextMgr.h). If the driver does not support a function,
// its pointer is null: check this before you call functions that are not always available. The calling thread needs a
// current context.

namespace kivo::gl {

using GLenum = unsigned int;
using GLbitfield = unsigned int;
using GLuint = unsigned int;
using GLint = int;
using GLsizei = int;
using GLboolean = unsigned char;
using GLbyte = signed char;
using GLubyte = unsigned char;
using GLshort = short;
using GLushort = unsigned short;
using GLfloat = float;
using GLclampf = float;
using GLdouble = double;
using GLclampd = double;
using GLvoid = void;
using GLchar = char;
using GLcharARB = char;
using GLhandleARB = unsigned int;
using GLhalf = unsigned short;
using GLfixed = int;
using GLclampx = int;
using GLint64 = int64_t;
using GLint64EXT = int64_t;
using GLuint64 = uint64_t;
using GLuint64EXT = uint64_t;
using GLintptr = ptrdiff_t;
using GLintptrARB = ptrdiff_t;
using GLsizeiptr = ptrdiff_t;
using GLsizeiptrARB = ptrdiff_t;
using GLvdpauSurfaceNV = GLintptr;
using GLeglImageOES = void *;
using GLeglClientBufferEXT = void *;
using GLsync = struct GLSyncObject *;
using cl_context = struct CLContextObject *;
using cl_event = struct CLEventObject *;
using GLDEBUGPROC = void (*)(GLenum source, GLenum type, GLuint id, GLenum severity, GLsizei length,
                             const GLchar *message, const void *userParam);
using GLDEBUGPROCARB = GLDEBUGPROC;
using GLDEBUGPROCKHR = GLDEBUGPROC;
using GLDEBUGPROCAMD = void (*)(GLuint id, GLenum category, GLenum severity, GLsizei length, const GLchar *message,
                                void *userParam);
using GLVULKANPROCNV = void (*)();
using GLLOGPROCREGAL = void (*)(GLenum stream, GLsizei length, const GLchar *message, void *context);

} // namespace kivo::gl

#include "generated/gl/Declarations.h"
