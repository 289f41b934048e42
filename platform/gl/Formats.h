#pragma once

#include <cstdint>

namespace platform::gl {

// How OpenGL keeps and takes the pixels of a format.
struct Format {
    enum Kind { Sampled, Drawable, Compressed, Depth, DepthStencil };

    uint32_t code; // Direct3D's number of it
    Kind kind;
    uint32_t bytes; // of a pixel, or of a block of 4 x 4
    uint32_t internal;
    uint32_t channels = 0;
    uint32_t type = 0;

    bool IsDepth() const { return kind == Depth || kind == DepthStencil; }
    // Pixels along the side of what `bytes` counts.
    uint32_t GetBlockSide() const { return kind == Compressed ? 4 : 1; }
};

// By Direct3D's number; null for a format that is not served.
const Format *FindFormat(uint32_t code);

} // namespace platform::gl
