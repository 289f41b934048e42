/*
 * Creates the objects that each OpenGL context needs, and defers the deletion of all others. A
 * Name that is destroyed or replaced only queues its object under a mutex, because this may happen
 * on a thread where the context is not current. Sweep later empties the queue on the thread that
 * draws.
 */
#include "platform/d3d9/gl/Context.h"

#include <utility>

namespace platform::d3d9 {

Context::Context() {
    glGenFramebuffers(1, &drawFramebuffer);
    glGenFramebuffers(GLsizei(copyFramebuffers.size()), copyFramebuffers.data());
    samplers.Create(kSamplerCount);
    GLuint attributes = 0;
    glGenVertexArrays(1, &attributes);
    glBindVertexArray(attributes);
    glEnable(GL_PROGRAM_POINT_SIZE);
    glDisable(GL_DITHER);
}

void Context::Discard(NameKind kind, GLuint name) {
    std::lock_guard lock(mutex_);
    discarded_.emplace_back(kind, name);
}

bool Context::Sweep() {
    std::lock_guard lock(mutex_);
    for (const auto &[kind, name] : discarded_) {
        if (kind == NameKind::Buffer) glDeleteBuffers(1, &name);
        if (kind == NameKind::Texture) glDeleteTextures(1, &name);
        if (kind == NameKind::Renderbuffer) glDeleteRenderbuffers(1, &name);
        if (kind == NameKind::Program) glDeleteProgram(name);
    }
    const bool hasDeleted = !discarded_.empty();
    discarded_.clear();
    return hasDeleted;
}

void Name::Create(Context &context, NameKind kind) {
    // Must come before the members change: the old object has to be queued in the context, and
    // with the kind, that it was created with.
    Discard();
    context_ = context.shared_from_this();
    kind_ = kind;
    if (kind == NameKind::Buffer) glGenBuffers(1, &name_);
    if (kind == NameKind::Texture) glGenTextures(1, &name_);
    if (kind == NameKind::Renderbuffer) glGenRenderbuffers(1, &name_);
    if (kind == NameKind::Program) name_ = glCreateProgram();
}

void Name::Discard() {
    if (context_) context_->Discard(kind_, name_);
}

} // namespace platform::d3d9
