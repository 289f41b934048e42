#pragma once

#include "platform/d3d9/gl/Context.h"

namespace platform::d3d9 {

// How OpenGL keeps and takes the pixels of a format.
struct Format {
    enum Kind { Sampled, Drawable, Compressed, Depth, DepthStencil };

    D3DFORMAT code;
    Kind kind;
    uint32_t bytes; // of a pixel, or of a block of 4 x 4
    GLenum internal;
    GLenum channels = 0;
    GLenum type = 0;

    bool IsDepth() const { return kind == Depth || kind == DepthStencil; }
    // Pixels along the side of what `bytes` counts.
    uint32_t GetBlockSide() const { return kind == Compressed ? 4 : 1; }
};

// Null for one that is not served.
const Format *FindFormat(D3DFORMAT code);

} // namespace platform::d3d9
