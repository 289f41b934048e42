#pragma once

#include "engine/fx/Param.h"
#include "engine/gl/GL.h"

namespace kivo::device {

// A GLSL type, the parameter that suits it, and how its numbers get into the program. Each has 4 bytes.
struct UniformType {
    gl::GLenum type;
    fx::ParamType paramType;
    uint32_t dimension1; // of an element, as in fx::Param
    uint32_t dimension2;
    void (*send)(gl::GLint location, gl::GLsizei count, const void *values);

    uint32_t GetSize() const { return 4 * dimension1 * dimension2; }
};

// Null, with an error in the log, for a type that parameters do not have.
const UniformType *FindUniformType(gl::GLenum type);

struct SamplerType {
    gl::GLenum type;
    gl::GLenum target; // of the textures that it reads
    bool compares;     // reads depths and compares them
};
// Null for a type that is no sampler.
const SamplerType *FindSamplerType(gl::GLenum type);

} // namespace kivo::device
