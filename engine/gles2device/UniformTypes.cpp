/*
 * Translates the types that OpenGL reports for a program's uniforms into what the engine needs to
 * fill them. A plain uniform yields its shape and a function that sends it, and a sampler yields
 * the texture target it reads. Both lookups search a constant table and return a pointer into it,
 * which stays valid and must not be freed.
 */
#include "engine/gles2device/UniformTypes.h"

#include "engine/common/log/LogPrint.h"

#include <algorithm>

namespace kivo::device {

using namespace gl;

namespace {

// Takes the address of the GL function and follows it at the call, so the table can be constant
// even if the function is a pointer loaded at run time.
template <auto *command, class Number>
void SendVector(GLint location, GLsizei count, const void *values) {
    (*command)(location, count, static_cast<const Number *>(values));
}

// GL_FALSE means no transposing, so the values must be stored column by column.
template <auto *command>
void SendMatrix(GLint location, GLsizei count, const void *values) {
    (*command)(location, count, GL_FALSE, static_cast<const GLfloat *>(values));
}

using enum fx::ParamType;
// Elements are packed without padding: a mat3 takes 4 * 3 * 3 = 36 bytes. A bool is sent as a
// 4-byte integer.
constexpr UniformType kTypes[] = {
    {GL_FLOAT, Float, 1, 1, SendVector<&glUniform1fv, GLfloat>},
    {GL_FLOAT_VEC2, Float, 2, 1, SendVector<&glUniform2fv, GLfloat>},
    {GL_FLOAT_VEC3, Float, 3, 1, SendVector<&glUniform3fv, GLfloat>},
    {GL_FLOAT_VEC4, Float, 4, 1, SendVector<&glUniform4fv, GLfloat>},
    {GL_FLOAT_MAT2, Float, 2, 2, SendMatrix<&glUniformMatrix2fv>},
    {GL_FLOAT_MAT3, Float, 3, 3, SendMatrix<&glUniformMatrix3fv>},
    {GL_FLOAT_MAT4, Float, 4, 4, SendMatrix<&glUniformMatrix4fv>},
    {GL_INT, Int, 1, 1, SendVector<&glUniform1iv, GLint>},
    {GL_INT_VEC2, Int, 2, 1, SendVector<&glUniform2iv, GLint>},
    {GL_INT_VEC3, Int, 3, 1, SendVector<&glUniform3iv, GLint>},
    {GL_INT_VEC4, Int, 4, 1, SendVector<&glUniform4iv, GLint>},
    {GL_BOOL, Bool, 1, 1, SendVector<&glUniform1iv, GLint>},
};

constexpr SamplerType kSamplers[] = {
    {GL_SAMPLER_1D, GL_TEXTURE_1D, false},
    {GL_SAMPLER_2D, GL_TEXTURE_2D, false},
    {GL_SAMPLER_3D, GL_TEXTURE_3D, false},
    {GL_SAMPLER_CUBE, GL_TEXTURE_CUBE_MAP, false},
    {GL_SAMPLER_2D_ARRAY, GL_TEXTURE_2D_ARRAY, false},
    {GL_SAMPLER_EXTERNAL_OES, GL_TEXTURE_EXTERNAL_OES, false},
    {GL_SAMPLER_2D_SHADOW, GL_TEXTURE_2D, true},
    {GL_SAMPLER_CUBE_SHADOW, GL_TEXTURE_CUBE_MAP, true},
    {GL_SAMPLER_2D_ARRAY_SHADOW, GL_TEXTURE_2D_ARRAY, true},
};

} // namespace

const UniformType *FindUniformType(GLenum type) {
    const auto *found = std::ranges::find(kTypes, type, &UniformType::type);
    if (found != std::end(kTypes)) return found;
    common::LogError("Unknwon gl type %d", int(type));
    common::LogError("Unknown data type 0x%04x", type);
    return nullptr;
}

const SamplerType *FindSamplerType(GLenum type) {
    // Logs nothing, because null is an ordinary answer for a uniform that is no sampler.
    const auto *found = std::ranges::find(kSamplers, type, &SamplerType::type);
    return found == std::end(kSamplers) ? nullptr : found;
}

} // namespace kivo::device
