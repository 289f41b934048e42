#pragma once

#include "engine/fx/Param.h"
#include "engine/gl/GL.h"

namespace kivo::device {

// A GLSL type as an effect parameter holds it, and how it gets into the program.
struct UniformType {
    gl::GLenum type;
    uint32_t size; // bytes of an element, as in fx::Param
    fx::ParamType paramType;
    uint32_t dimension1;
    uint32_t dimension2;
    void (*send)(gl::GLint location, gl::GLsizei count, const void *values);
};

// Null, with an error in the log, for a type that parameters do not have.
const UniformType *FindUniformType(gl::GLenum type);

bool IsSampler(gl::GLenum type);
bool IsShadowSampler(gl::GLenum type);

} // namespace kivo::device
