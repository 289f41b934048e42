#include "engine/device/VertexColor.h"
#include "engine/math3d/Angles.h"
#include "engine/render/geometry/Primitives.h"

#include <cmath>
#include <cstring>

// Functions of Primitives that write vertices and indices.

namespace kivo::render {

using math3d::kPi;
using math3d::kTurn;

namespace {

template <class... Values>
void Put(std::byte *vertex, uint32_t offset, Values... values) {
    if (!vertex || offset == MaskLayout::kAbsent) return;
    const std::array packed{values...};
    std::memcpy(vertex + offset, packed.data(), sizeof packed);
}

} // namespace

// --- Vertices

std::byte *Primitives::FindVertex(uint32_t stream, int32_t index) const {
    if (stream >= streams_.size() || index < 0 || index >= vertexCapacity_) return nullptr;
    return streams_[stream]->GetData() + size_t(index) * layouts_[stream].stride;
}

void Primitives::SetStreamVertex(uint32_t stream, int32_t index, std::span<const std::byte> record) {
    if (std::byte *vertex = FindVertex(stream, index); vertex && !record.empty())
        std::memmove(vertex, record.data(), std::min<size_t>(record.size(), GetStride(stream)));
}

math3d::Color32 Primitives::GetVertexColor(int32_t index) const {
    const std::byte *vertex = FindVertex(0, index);
    uint32_t color = 0;
    if (vertex && layouts_[0].color != MaskLayout::kAbsent)
        std::memcpy(&color, vertex + layouts_[0].color, sizeof color);
    return device::ToVertexColor(color);
}

void Primitives::SetVertexColor(int32_t index, Color32 color) {
    Put(FindVertex(0, index), GetLayout(0).color, device::ToVertexColor(color));
}

void Primitives::SetVertexPC(int32_t index, const Vector3 &position, std::optional<Color32> color) {
    std::byte *vertex = FindVertex(0, index);
    Put(vertex, GetLayout(0).position, position.x, position.y, position.z);
    Put(vertex, GetLayout(0).positionT, position.x, position.y, position.z, 1.f);
    if (color) SetVertexColor(index, *color);
}

void Primitives::SetVertexPCT(int32_t index, const Vector3 &position, float u, float v, std::optional<Color32> color) {
    SetVertexPC(index, position, color);
    Put(FindVertex(0, index), GetLayout(0).texCoord, u, v);
}

// --- Primitives

// The first `count` indices of a primitive. Empty unless all of them exist.
std::span<uint16_t> Primitives::FindIndices(int32_t primitive, uint32_t count) {
    if (!indices_ || primitive < 0) return {};
    const uint64_t first = GetFirstIndex(primitive);
    if (first + count > indices_->GetSize() / sizeof(uint16_t)) return {};
    return {LockIndices() + first, count};
}

void Primitives::SetPrimitiveIndices(int32_t primitive, uint16_t a, uint16_t b, uint16_t c, uint16_t d) {
    const std::array indices = IsQuads() ? std::array{a, b, d, d, b, c} : std::array<uint16_t, 6>{a, b, c};
    const std::span<const uint16_t> given(indices.data(), GetFirstIndex(1));
    if (std::ranges::max(given) >= vertexCapacity_) return;
    if (const std::span<uint16_t> place = FindIndices(primitive, uint32_t(given.size())); !place.empty())
        std::ranges::copy(given, place.begin());
}

void Primitives::SetCorners(int32_t primitive, std::initializer_list<Vector3> corners, std::optional<Color32> color) {
    if (primitive < 0 || primitive >= primitiveCapacity_) return;
    const std::span<const uint16_t> indices = FindIndices(primitive, uint32_t(corners.size()));
    if (indices_ && indices.empty()) return;
    for (uint32_t i = 0; const Vector3 &corner : corners) {
        SetVertexPC(indices_ ? indices[i] : int32_t(GetFirstIndex(primitive) + i), corner, color);
        ++i;
    }
}

void Primitives::SetLine(int32_t line, const Vector3 &a, const Vector3 &b, std::optional<Color32> color) {
    SetCorners(line, {a, b}, color);
}

void Primitives::SetTriangle(int32_t triangle, const Vector3 &a, const Vector3 &b, const Vector3 &c,
                             std::optional<Color32> color) {
    SetCorners(triangle, {a, b, c}, color);
}

namespace {

// Corners are numbered clockwise from the top left.
math3d::Vector3 GetCorner(const math3d::Rect &rect, int32_t corner) {
    corner %= 4;
    return {corner == 1 || corner == 2 ? rect.right : rect.left, corner < 2 ? rect.top : rect.bottom, 0};
}

} // namespace

void Primitives::SetScreenQuad(int32_t quad, const math3d::Rect &rect, std::optional<Color32> color,
                               const math3d::Rect *uv) {
    if (quad < 0 || quad >= vertexCapacity_ / 4) return;
    for (int32_t corner = 0; corner < 4; ++corner) {
        const Vector3 position = GetCorner(rect, corner) - Vector3{.5f, .5f, 0};
        if (uv)
            SetVertexPCT(4 * quad + corner, position, GetCorner(*uv, corner).x, GetCorner(*uv, corner).y, color);
        else
            SetVertexPC(4 * quad + corner, position, color);
    }
}

void Primitives::SetRectLines(const math3d::Rect &rect, std::optional<Color32> color) {
    for (int32_t edge = 0; edge < 4; ++edge) SetLine(edge, GetCorner(rect, edge), GetCorner(rect, edge + 1), color);
}

// --- Shapes

bool Primitives::CreateShape(std::initializer_list<uint32_t> masks, int64_t triangles, int64_t vertices) {
    return kind_ == PrimitiveKind::TriangleList && std::ranges::count(masks, GetStreamMask(0)) && triangles > 0 &&
           std::max(triangles, vertices) <= INT32_MAX && Create(int32_t(triangles), int32_t(vertices), true);
}

bool Primitives::BuildCone(int32_t segments) {
    constexpr uint16_t kTip = 0, kMiddle = 1, kRim = 2;
    if (!CreateShape({MaskPosition}, 2 * int64_t(segments), int64_t(segments) + kRim)) return false;
    SetVertexPC(kTip, {0, 0, 0}, {});
    SetVertexPC(kMiddle, {0, 0, 1}, {});
    for (int32_t i = 0; i < segments; ++i) {
        const float angle = kTurn * float(i) / float(segments);
        const auto here = uint16_t(kRim + i), next = uint16_t(kRim + (i + 1) % segments);
        SetVertexPC(here, {std::sin(angle), std::cos(angle), 1}, {});
        SetPrimitiveIndices(2 * i, kTip, here, next, 0);
        SetPrimitiveIndices(2 * i + 1, kMiddle, next, here, 0);
    }
    UnlockStreamVertices(0);
    UnlockIndices();
    return true;
}

bool Primitives::BuildSphere(float radius, int32_t rings, int32_t segments, int32_t ringsLeftOut, bool closed) {
    if (segments <= 0 || ringsLeftOut < 0 || ringsLeftOut >= rings) return false;
    const int64_t rows = int64_t(rings) - ringsLeftOut + 1, columns = int64_t(segments) + !closed;
    if (!CreateShape({MaskPosition, MaskPosition | MaskNormal, MaskPosition | MaskTexCoord}, 2 * (rows - 1) * segments,
                     rows * columns))
        return false;

    auto vertexAt = [&](int32_t row, int32_t column) { return uint16_t(row * columns + column % columns); };
    for (int32_t row = 0; row < rows; ++row) {
        for (int32_t column = 0; column < columns; ++column) {
            const float polar = float(row) * kPi / float(rings), azimuth = float(column) * kTurn / float(segments);
            const Vector3 outward{std::cos(azimuth) * std::sin(polar), std::cos(polar),
                                  std::sin(azimuth) * std::sin(polar)};
            const Vector3 normal = outward * std::copysign(1.f, radius);
            SetVertexPCT(vertexAt(row, column), outward * radius, polar, azimuth, {});
            Put(FindVertex(0, vertexAt(row, column)), layouts_[0].normal, normal.x, normal.y, normal.z);
        }
    }
    for (int32_t row = 0, triangle = 0; row + 1 < rows; ++row) {
        for (int32_t column = 0; column < segments; ++column) {
            const uint16_t corner = vertexAt(row, column), opposite = vertexAt(row + 1, column + 1);
            SetPrimitiveIndices(triangle++, corner, opposite, vertexAt(row + 1, column), 0);
            SetPrimitiveIndices(triangle++, corner, vertexAt(row, column + 1), opposite, 0);
        }
    }
    UnlockStreamVertices(0);
    UnlockIndices();
    return true;
}

} // namespace kivo::render
