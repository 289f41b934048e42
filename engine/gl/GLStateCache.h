#pragma once

#include "engine/gl/GL.h"

#include <atomic>
#include <vector>

namespace kivo::gl {

// The name of an object that is bound; 0 is none. The thread that draws writes it; one that deletes the object makes it
// kUnknown from outside.
class BoundName {
public:
    // Something that nobody may count on: no object has this name.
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

// What one context has bound, so that nothing is bound twice. StateTracking.h keeps it true.
struct GLStateCache {
    GLuint defaultFramebuffer = 0; // stands for the window
    GLint maxTextureUnits = 0;
    GLint maxVertexAttribs = 0;

    GLuint readFramebuffer = 0;
    GLuint drawFramebuffer = 0;
    BoundName renderbuffer;
    BoundName arrayBuffer;
    BoundName uniformBuffer;
    BoundName elementArrayBuffer;
    GLenum activeTexture = GL_TEXTURE0;
    // By texture unit.
    std::vector<BoundName> texture2D;
    std::vector<BoundName> texture3D;
    std::vector<BoundName> texture2DArray;
    std::vector<BoundName> textureCube;
    BoundName program;
    // By attribute.
    std::vector<bool> attribEnabled;
    std::vector<GLuint> attribDivisor;
    std::vector<VertexAttribPointer> attribPointer;
    BoundName vertexArray;
    uint64_t enabledAttribMask = 0;

    // Nothing bound in a context of these limits.
    void Reset(GLint textureUnits, GLint vertexAttribs);
};

} // namespace kivo::gl
