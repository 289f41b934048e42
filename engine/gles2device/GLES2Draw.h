#pragma once

#include "engine/gl/GL.h"

#include <span>

namespace kivo::device {

class BufferStorage;
class GLES2Pipeline;
class GLES2Texture;

// One draw call with all its resources looked up. Plain data that can be copied byte by byte. The pointers do not own
// anything: buffers and textures are committed to the frame, and pipelines are deleted by a later command.
struct GLES2Draw {
    struct Attribute {
        const BufferStorage *buffer;
        ptrdiff_t offset; // bytes from the start of the buffer to the first vertex's value
        uint16_t stride;
        uint16_t type; // GL type
        uint8_t location;
        uint8_t count;
        bool normalized;
        bool perInstance;
    };

    GLES2Pipeline *pipeline = nullptr;
    std::span<const Attribute> attributes;
    std::span<GLES2Texture *const> textures; // one per sampler of the pipeline; null if none is set
    const BufferStorage *indices = nullptr;  // null: draw without indices
    uint32_t startIndex = 0;
    uint32_t count = 0;     // number of indices or vertices
    uint32_t instances = 0; // 0: not instanced
    uint16_t mode = 0;      // GL primitive mode
    bool wideIndices = false;
    bool clone = false;  // reuse the attributes of the previous draw
    bool repeat = false; // reuse everything except uniforms, start, and count
};

} // namespace kivo::device
