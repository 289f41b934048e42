#include "engine/gles2device/UniformTypes.h"

#include "engine/common/log/LogPrint.h"

#include <algorithm>
#include <vector>

namespace kivo::device {

using namespace gl;

namespace {

template <auto *command, class Number>
void SendVector(GLint location, GLsizei count, const void *values) {
    (*command)(location, count, static_cast<const Number *>(values));
}

template <auto *command>
void SendMatrix(GLint location, GLsizei count, const void *values) {
    (*command)(location, count, GL_FALSE, static_cast<const GLfloat *>(values));
}

void SendBools(GLint location, GLsizei count, const void *values) {
    const auto *first = static_cast<const uint8_t *>(values);
    thread_local std::vector<GLint> numbers;
    numbers.assign(first, first + count);
    glUniform1iv(location, count, numbers.data());
}

using enum fx::ParamType;
constexpr UniformType kTypes[] = {
    {GL_FLOAT, 4, Float, 1, 1, SendVector<&glUniform1fv, GLfloat>},
    {GL_FLOAT_VEC2, 8, Float, 2, 1, SendVector<&glUniform2fv, GLfloat>},
    {GL_FLOAT_VEC3, 12, Float, 3, 1, SendVector<&glUniform3fv, GLfloat>},
    {GL_FLOAT_VEC4, 16, Float, 4, 1, SendVector<&glUniform4fv, GLfloat>},
    {GL_FLOAT_MAT2, 16, Float, 2, 2, SendMatrix<&glUniformMatrix2fv>},
    {GL_FLOAT_MAT3, 36, Float, 3, 3, SendMatrix<&glUniformMatrix3fv>},
    {GL_FLOAT_MAT4, 64, Float, 4, 4, SendMatrix<&glUniformMatrix4fv>},
    {GL_INT, 4, Int, 1, 1, SendVector<&glUniform1iv, GLint>},
    {GL_INT_VEC2, 8, Int, 2, 1, SendVector<&glUniform2iv, GLint>},
    {GL_INT_VEC3, 12, Int, 3, 1, SendVector<&glUniform3iv, GLint>},
    {GL_INT_VEC4, 16, Int, 4, 1, SendVector<&glUniform4iv, GLint>},
    {GL_BOOL, 1, Bool, 1, 1, SendBools},
};

constexpr GLenum kSamplers[] = {GL_SAMPLER_1D,        GL_SAMPLER_2D,          GL_SAMPLER_3D,
                                GL_SAMPLER_CUBE,      GL_SAMPLER_2D_ARRAY,    GL_SAMPLER_EXTERNAL_OES,
                                GL_SAMPLER_2D_SHADOW, GL_SAMPLER_CUBE_SHADOW, GL_SAMPLER_2D_ARRAY_SHADOW};

} // namespace

const UniformType *FindUniformType(GLenum type) {
    const auto *found = std::ranges::find(kTypes, type, &UniformType::type);
    if (found != std::end(kTypes)) return found;
    common::LogError("Unknwon gl type %d", int(type));
    common::LogError("Unknown data type 0x%04x", type);
    return nullptr;
}

bool IsSampler(GLenum type) { return std::ranges::find(kSamplers, type) != std::end(kSamplers); }

bool IsShadowSampler(GLenum type) {
    return type == GL_SAMPLER_2D_SHADOW || type == GL_SAMPLER_CUBE_SHADOW || type == GL_SAMPLER_2D_ARRAY_SHADOW;
}

} // namespace kivo::device
