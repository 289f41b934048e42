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

// What belongs to one OpenGL context and ends with it. A device that was lost has a new one, and every resource finds
// out by itself that it has to be made again. For the thread that draws, unless it says otherwise.
class Context : public std::enable_shared_from_this<Context> {
public:
    // No sampler reads it: textures are bound there to be filled.
    static constexpr uint32_t kSpareUnit = kSamplerCount;

    // In the current context.
    Context();

    // Any thread. The object goes with the next Sweep.
    void Discard(NameKind kind, GLuint name);
    // True when something was deleted: its name may now come to mean something else.
    bool Sweep();

    void SelectUnit(uint32_t unit) {
        if (unit != unit_) glActiveTexture(GL_TEXTURE0 + (unit_ = unit));
    }

    GLuint drawFramebuffer = 0;
    std::array<GLuint, 2> copyFramebuffers{}; // from, to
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

    // In place of the one before.
    void Create(Context &context, NameKind kind);
    bool IsOf(const Context &context) const { return context_.get() == &context; }
    operator GLuint() const { return name_; }

private:
    void Discard();

    std::shared_ptr<Context> context_;
    NameKind kind_ = NameKind::Buffer;
    GLuint name_ = 0;
};

// Whether OpenGL takes all commands of `work`.
bool Succeeds(auto &&work) {
    glGetError(); // that of somebody before
    work();
    return glGetError() == GL_NO_ERROR;
}

// Red, green, blue, alpha.
inline std::array<float, 4> ToFloats(uint32_t argb) {
    auto channel = [argb](int shift) { return float(argb >> shift & 255) / 255; };
    return {channel(16), channel(8), channel(0), channel(24)};
}

// A state's value as OpenGL has it; one that there is not counts as the last.
template <size_t count>
GLenum Pick(const GLenum (&table)[count], uint32_t value) {
    return table[value < count ? value : count - 1];
}

} // namespace platform::d3d9
