#pragma once

#include "engine/math3d/ColorChannels.h"
#include "engine/math3d/Vector.h"

#include <cstddef>
#include <span>

// The vertex layouts of effects, and the shapes that are built from them.

namespace kivo::world {

// Whether the device expects red in the lowest byte of a vertex color. Set when the world starts.
inline bool g_vertexColorsBeginWithRed = false;

// Converts to the byte order of the device. Hot path.
inline uint32_t ToVertexColor(math3d::Color32 color) {
    return g_vertexColorsBeginWithRed ? math3d::SwapRedAndBlue(color.value) : color.value;
}

// Multiplies the alpha by `share`, clamped to 0..1.
inline math3d::Color32 WithAlphaTimes(math3d::Color32 color, float share) {
    const float alpha = share >= 1 ? color.Alpha() : share > 0 ? color.Alpha() * share : 0;
    return (color.value & 0xFFFFFF) | uint32_t(alpha) << 24;
}

struct SfxVertex {
    math3d::Vector3 position;
    uint32_t color; // from ToVertexColor
    math3d::Vector2 uv;
};

// Blends two frames of a sheet.
struct SfxBlendVertex {
    math3d::Vector3 position;
    uint32_t color;
    uint32_t weight; // of the first frame, repeated in all four bytes
    math3d::Vector2 uv, nextUv;
};

// For a game's "fadeout_shader.fx", whose parameters differ from particle to particle.
struct SfxFadeVertex {
    math3d::Vector3 position;
    uint32_t color;
    math3d::Vector2 uv, corner;
    float values[4];
};

enum class SfxLayout : uint8_t { Plain, Blend, Fade };
inline constexpr uint32_t kSfxVertexSizes[] = {sizeof(SfxVertex), sizeof(SfxBlendVertex), sizeof(SfxFadeVertex)};
static_assert(kSfxVertexSizes[0] == 24 && kSfxVertexSizes[1] == 36 && kSfxVertexSizes[2] == 48);

// The geometry that an effect repeats, such as a particle or a piece of a ribbon.
struct SfxShape {
    static constexpr uint32_t kQuadIndices[] = {0, 1, 3, 3, 1, 2}, kListIndices[] = {0, 1, 2, 3, 4, 5};

    // Four corners in circular order.
    static constexpr SfxShape Quad(SfxLayout layout = SfxLayout::Plain) { return {layout, 4, kQuadIndices}; }
    static constexpr SfxShape TwoTriangles() { return {SfxLayout::Plain, 6, kListIndices}; }

    uint32_t GetBytes() const { return vertexCount * kSfxVertexSizes[size_t(layout)]; }

    SfxLayout layout;
    uint32_t vertexCount;
    std::span<const uint32_t> indices; // triangle list; not owned
};

template <class Vertex = SfxVertex>
std::span<Vertex> AsVertices(std::span<std::byte> bytes) {
    return {reinterpret_cast<Vertex *>(bytes.data()), bytes.size() / sizeof(Vertex)};
}

} // namespace kivo::world
