#pragma once

#include "uikit/base/Mat4.h"
#include "uikit/hal/Renderer.h"
#include "uikit/render/Vertices.h"

#include <span>

namespace cocos2d {

class GLProgramState;

// A node's own buffer of flat vertices, which it fills anew before each draw.
class VertexStream {
public:
    // The buffer takes their size. False when they did not reach the device.
    bool upload(std::span<const V2F_C4B_T2F> vertices);
    // For vertices in the node's space. A program that applies no model-view matrix is one for vertices in the world's:
    // its projection does both.
    static void useProgram(GLProgramState &state, const Mat4 &modelView);
    // With the program, textures and blending that are set. It counts as a batch.
    void draw(hal::PrimitiveType type, int firstVertex, int vertexCount) const;

private:
    size_t _size = 0;
    std::shared_ptr<hal::VertexBuffer> _vertexBuffer;
    std::shared_ptr<hal::BufferSlots> _bufferSlots;
};

} // namespace cocos2d
