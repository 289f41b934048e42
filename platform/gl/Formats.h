#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace platform::gl {

// How OpenGL keeps and takes the pixels of a format.
struct Format {
    enum Kind { Sampled, Drawable, Compressed, Depth, DepthStencil };

    uint32_t code; // Direct3D's number of it; where that has none, OpenGL's
    Kind kind;
    uint32_t bytes; // of a pixel, or of a block
    uint32_t internal;
    uint32_t channels = 0;
    uint32_t type = 0;
    uint32_t blockWidth = 1, blockHeight = 1;

    bool CanBeDrawnTo() const { return kind == Drawable || IsDepth(); }
    bool IsDepth() const { return kind == Depth || kind == DepthStencil; }
};

std::span<const Format> GetFormats();
// Both give null for a format that is not served. By its code:
const Format *FindFormat(uint32_t code);
// By how its pixels are uploaded:
const Format *FindFormat(uint32_t channels, uint32_t type);

// The internal formats in which the current context's driver keeps compressed pixels.
std::vector<uint32_t> GetCompressedFormats();
// The usable part of what a driver lists, and what it has without listing it.
std::vector<uint32_t> CompleteCompressedFormats(std::span<const int> listed);

} // namespace platform::gl
