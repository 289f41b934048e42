#pragma once

#include "uikit/base/Mat4.h"
#include "uikit/hal/Renderer.h"
#include "uikit/render/Vertices.h"

#include <span>

namespace cocos2d {

class GLProgramState;

// A node's own buffer of 2D vertices, which is filled again before each draw.
class VertexStream {
public:
    // Adapts the size of the buffer. Returns false if the vertices did not reach the device.
    bool upload(std::span<const V2F_C4B_T2F> vertices);
    // For vertices in the node's space. A program that does not apply a model-view matrix expects world space, so its
    // projection includes the matrix.
    static void useProgram(GLProgramState &state, const Mat4 &modelView);
    // Uses the current program, textures and blending. Counts as a batch.
    void draw(hal::PrimitiveType type, int firstVertex, int vertexCount) const;

private:
    size_t _size = 0;
    std::shared_ptr<hal::VertexBuffer> _vertexBuffer;
    std::shared_ptr<hal::BufferSlots> _bufferSlots;
};

} // namespace cocos2d
