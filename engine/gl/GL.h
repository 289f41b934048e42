#pragma once

#include <cstddef>
#include <cstdint>

// OpenGL as the engine calls it: every command is a pointer under the command's own name, and every constant a
// constant.
//
//     gl::glBindTexture(gl::GL_TEXTURE_2D, texture);
//
// The pointers are set while there is a context (GLContextMgr.h). A null one is a command that the driver lacks:
// whoever uses one that drivers may lack looks first. Commands are called by a thread that has a context current.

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
