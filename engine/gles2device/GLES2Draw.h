#pragma once

#include "engine/gl/GL.h"

#include <span>

namespace kivo::device {

class BufferHolder;
class GLES2Pipeline;
class GLES2Texture;

// One draw with everything looked up: plain data that can be copied byte for byte. It holds nothing. Its buffers and
// textures are committed to the frame, and a pipeline is deleted by a command behind it.
struct GLES2Draw {
    struct Attribute {
        const BufferHolder *buffer;
        ptrdiff_t offset; // bytes to the first vertex's value
        uint16_t stride;
        uint16_t type; // OpenGL's
        uint8_t location;
        uint8_t count;
        bool normalized;
        bool perInstance;
    };

    GLES2Pipeline *pipeline = nullptr;
    std::span<const Attribute> attributes;
    std::span<GLES2Texture *const> textures; // one for each sampler of the pipeline; null where none is set
    const BufferHolder *indices = nullptr;   // null: the vertices in their order
    uint32_t startIndex = 0;
    uint32_t count = 0;     // of indices or vertices
    uint32_t instances = 0; // 0: no instanced draw
    uint16_t mode = 0;      // OpenGL's
    bool wideIndices = false;
    bool clone = false;  // takes over the attributes of the draw before it
    bool repeat = false; // and everything else but uniforms, start and count
};

} // namespace kivo::device
