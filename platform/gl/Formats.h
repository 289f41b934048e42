#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace platform::gl {

// Describes how OpenGL stores a pixel format, and how its pixels are uploaded.
struct Format {
    enum Kind { Sampled, Drawable, Compressed, Depth, DepthStencil };

    uint32_t code; // Direct3D's number for the format, or OpenGL's if there is none
    Kind kind;
    uint32_t bytes; // per pixel, or per block
    uint32_t internal;
    uint32_t channels = 0;
    uint32_t type = 0;
    uint32_t blockWidth = 1, blockHeight = 1;

    bool CanBeDrawnTo() const { return kind == Drawable || IsDepth(); }
    bool IsDepth() const { return kind == Depth || kind == DepthStencil; }
};

std::span<const Format> GetFormats();
// Finds a format by its code. Null if it is not supported.
const Format *FindFormat(uint32_t code);
// Finds a format by how its pixels are uploaded. Null if there is none.
const Format *FindFormat(uint32_t channels, uint32_t type);

// Returns the internal formats of compressed textures that the current context's driver supports.
std::vector<uint32_t> GetCompressedFormats();
// Returns the usable part of a driver's list, plus a format that drivers support without listing it.
std::vector<uint32_t> CompleteCompressedFormats(std::span<const int> listed);

} // namespace platform::gl
