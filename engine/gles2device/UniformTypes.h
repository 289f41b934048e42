#pragma once

#include "engine/fx/Param.h"
#include "engine/gl/GL.h"

namespace kivo::device {

// A GLSL type, the matching parameter type, and the function that sets such a uniform. All components have 4 bytes.
struct UniformType {
    gl::GLenum type;
    fx::ParamType paramType;
    uint32_t dimension1; // of one array element, as in fx::Param
    uint32_t dimension2;
    void (*send)(gl::GLint location, gl::GLsizei count, const void *values);

    uint32_t GetSize() const { return 4 * dimension1 * dimension2; }
};

// If no parameter type matches, returns null and logs an error.
const UniformType *FindUniformType(gl::GLenum type);

struct SamplerType {
    gl::GLenum type;
    gl::GLenum target; // texture type that it reads
    bool compares;     // a shadow sampler, which compares depths
};
// Null if `type` is not a sampler.
const SamplerType *FindSamplerType(gl::GLenum type);

} // namespace kivo::device
