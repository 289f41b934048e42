#pragma once

#include "engine/gl/GL.h"

#include <atomic>
#include <vector>

namespace kivo::gl {

// The name of a bound object; 0 is none. Written by the thread that owns the context. Another thread that deletes the
// object sets it to kUnknown.
class BoundName {
public:
    // The binding is unknown. No object has this name.
    static constexpr GLuint kUnknown = ~0u;

    BoundName() = default;
    BoundName(const BoundName &other) : name_(GLuint(other)) {}
    BoundName &operator=(const BoundName &other) { return *this = GLuint(other); }
    BoundName &operator=(GLuint name) {
        name_.store(name, std::memory_order_relaxed);
        return *this;
    }
    operator GLuint() const { return name_.load(std::memory_order_relaxed); }

private:
    std::atomic<GLuint> name_ = 0;
};

struct VertexAttribPointer {
    BoundName buffer;
    GLint size = 0;
    GLenum type = 0;
    bool normalized = false;
    GLsizei stride = 0;
    const void *pointer = nullptr;
};

// What is bound in a context, to avoid redundant GL calls. Kept up to date by StateTracking.h.
struct GLStateCache {
    GLuint defaultFramebuffer = 0; // represents the window
    GLint maxTextureUnits = 0;
    GLint maxVertexAttribs = 0;

    GLuint readFramebuffer = 0;
    GLuint drawFramebuffer = 0;
    BoundName renderbuffer;
    BoundName arrayBuffer;
    BoundName uniformBuffer;
    BoundName elementArrayBuffer;
    GLenum activeTexture = GL_TEXTURE0;
    // Indexed by texture unit.
    std::vector<BoundName> texture2D;
    std::vector<BoundName> texture3D;
    std::vector<BoundName> texture2DArray;
    std::vector<BoundName> textureCube;
    BoundName program;
    // Indexed by attribute location.
    std::vector<bool> attribEnabled;
    std::vector<GLuint> attribDivisor;
    std::vector<VertexAttribPointer> attribPointer;
    BoundName vertexArray;
    uint64_t enabledAttribMask = 0;

    // Sets the limits of the context, and clears all bindings.
    void Reset(GLint textureUnits, GLint vertexAttribs);
};

} // namespace kivo::gl
