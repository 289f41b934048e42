#pragma once

#define GL_GLEXT_PROTOTYPES
#include <GL/gl.h>

#include "platform/d3d9/Types.h"
#include "platform/gl/Formats.h"
#include "platform/gl/SamplerSet.h"

#include <array>
#include <mutex>
#include <vector>

namespace platform::d3d9 {

using gl::Format;

enum class NameKind { Buffer, Texture, Renderbuffer, Program };

// Everything that belongs to one OpenGL context and ends with it. If the device was lost, it gets a new Context, and
// each resource notices by itself that it must create its OpenGL objects again. For the thread that draws, except where
// noted.
class Context : public std::enable_shared_from_this<Context> {
public:
    // A texture unit that no sampler reads. Textures are bound to it when they are filled.
    static constexpr uint32_t kSpareUnit = kSamplerCount;

    // The OpenGL context must be current.
    Context();

    // Marks an OpenGL object, which the next Sweep deletes. Any thread.
    void Discard(NameKind kind, GLuint name);
    // Deletes the discarded objects. True if there were any: OpenGL may now use their names for other objects.
    bool Sweep();

    void SelectUnit(uint32_t unit) {
        if (unit != unit_) glActiveTexture(GL_TEXTURE0 + (unit_ = unit));
    }

    GLuint drawFramebuffer = 0;
    std::array<GLuint, 2> copyFramebuffers{}; // for reading, for drawing
    gl::SamplerSet samplers;

private:
    uint32_t unit_ = 0;
    std::mutex mutex_;
    std::vector<std::pair<NameKind, GLuint>> discarded_;
};

// Owns an OpenGL object, if it has one. Any thread may destroy it.
class Name {
public:
    Name() = default;
    ~Name() { Discard(); }
    Name(const Name &) = delete;
    Name &operator=(const Name &) = delete;

    // Creates a new object in place of the former one.
    void Create(Context &context, NameKind kind);
    bool IsOf(const Context &context) const { return context_.get() == &context; }
    operator GLuint() const { return name_; }

private:
    void Discard();

    std::shared_ptr<Context> context_;
    NameKind kind_ = NameKind::Buffer;
    GLuint name_ = 0;
};

// Runs `work`, and returns whether OpenGL accepted all its commands.
bool Succeeds(auto &&work) {
    glGetError(); // clear the error of an earlier command
    work();
    return glGetError() == GL_NO_ERROR;
}

// Red, green, blue, alpha.
inline std::array<float, 4> ToFloats(uint32_t argb) {
    auto channel = [argb](int shift) { return float(argb >> shift & 255) / 255; };
    return {channel(16), channel(8), channel(0), channel(24)};
}

// Translates the value of a state into OpenGL's. Unknown values count as the last one.
template <size_t count>
GLenum Pick(const GLenum (&table)[count], uint32_t value) {
    return table[value < count ? value : count - 1];
}

} // namespace platform::d3d9
