#include "engine/math3d/Angles.h"
#include "engine/math3d/Components.h"
#include "engine/world/shapes/SpaceLines.h"

namespace kivo::world {

using math3d::Vector3;

namespace {

// The lines of an arrow. Its vertices are the tail, the end of the shaft, the tip, and the four corners of the head.
constexpr uint16_t kArrowLines[] = {0, 1, 2, 3, 2, 4, 2, 5, 2, 6, 3, 4, 4, 5, 5, 6, 6, 3};
// The same with a head that is pointed at both ends.
constexpr uint16_t kGizmoLines[] = {0, 1, 1, 3, 1, 4, 1, 5, 1, 6, 2, 3, 2, 4, 2, 5, 2, 6, 3, 4, 4, 5, 5, 6, 6, 3};
constexpr float kShaftShare = 0.875f, kHeadShare = 0.025f; // fractions of an arrow's length

std::array<Vector3, 7> MakeAxis(float tail, float shaftEnd, float tip, float head, float w) {
    return {{{tail, 0, 0}, {shaftEnd, 0, 0}, {tip, 0, 0}, {head, w, w}, {head, -w, w}, {head, -w, -w}, {head, w, -w}}};
}

void OutlineDivided(const Vector3 &a, const Vector3 &b, const Vector3 &c, int steps, std::vector<Vector3> &ends) {
    if (steps == 0) return void(ends.insert(ends.end(), {a, b, b, c, c, a}));
    const Vector3 ab = (a + b).Normalized(), bc = (b + c).Normalized(), ca = (c + a).Normalized();
    OutlineDivided(a, ab, ca, steps - 1, ends);
    OutlineDivided(ab, b, bc, steps - 1, ends);
    OutlineDivided(ca, bc, c, steps - 1, ends);
    OutlineDivided(ab, bc, ca, steps - 1, ends);
}

} // namespace

void SpaceLines::Prepare(LineType type, int64_t lines, int32_t vertices) {
    if (!vertices_.empty() || lines > INT32_MAX) return;
    type_ = type;
    Init(int32_t(lines), vertices);
}

void SpaceLines::SetShape(LineType type, std::span<const Vector3> points, std::span<const uint16_t> indices) {
    Prepare(type, std::ssize(indices) / 2, int32_t(points.size()));
    for (int32_t i = 0; const Vector3 &point : points) SetVertex(i++, point);
    for (int32_t i = 0; const uint16_t vertex : indices) SetIndex(i++, vertex);
}

void SpaceLines::InitRect(float width, float height) {
    const float x = width / 2, y = height / 2;
    SetShape(LineType::Strip, {{{x, y, 0}, {-x, y, 0}, {-x, -y, 0}, {x, -y, 0}, {x, y, 0}}});
}

void SpaceLines::InitArc(float radius, float degrees, int32_t segments) {
    if (segments <= 0) return;
    Prepare(LineType::Strip, segments);
    const float step = degrees * math3d::kPi / 180 / float(segments);
    for (int32_t i = 0; i <= segments && HasVertex(i); ++i)
        SetVertex(i, {radius * std::cos(float(i) * step), radius * std::sin(float(i) * step), 0});
}

void SpaceLines::InitSphere() {
    if (!vertices_.empty()) return common::LogError("SpaceLines::InitSphere() failed: Do not init again!");
    std::vector<Vector3> ends;
    for (const auto &[x, y, z] : kBoxCorners) OutlineDivided({x, 0, 0}, {0, y, 0}, {0, 0, z}, 2, ends);
    SetShape(LineType::List, ends);
}

void SpaceLines::InitBox(const Vector3 &half, const Vector3 &center) {
    Vector3 corners[8];
    for (int i = 0; i < 8; ++i) corners[i] = center + Scaled(kBoxCorners[i], half);
    SetShape(LineType::Indexed, corners, kBoxEdges);
}

void SpaceLines::InitBoxCorners(const Vector3 &half, const Vector3 &center) {
    // The corners, and then each corner moved inwards by a quarter of an edge, along one axis after the other.
    constexpr Vector3 kShares[] = {{1, 1, 1}, {0.5f, 1, 1}, {1, 0.5f, 1}, {1, 1, 0.5f}};
    Vector3 points[32];
    std::vector<uint16_t> ends;
    for (uint16_t i = 0; i < 32; ++i) {
        points[i] = center + Scaled(kBoxCorners[i % 8], Scaled(half, kShares[i / 8]));
        if (i >= 8) ends.insert(ends.end(), {uint16_t(i % 8), i});
    }
    SetShape(LineType::Indexed, points, ends);
}

void SpaceLines::InitCross(float size) {
    const float h = size / 2;
    SetShape(LineType::List, {{{-h, 0, 0}, {h, 0, 0}, {0, -h, 0}, {0, h, 0}, {0, 0, -h}, {0, 0, h}}});
}

void SpaceLines::InitArrow(float length) {
    const float t = kShaftShare * length, w = kHeadShare * length;
    SetShape(LineType::Indexed, {{{0, 0, 0}, {t, 0, 0}, {length, 0, 0}, {t, w, 0}, {t, -w, 0}, {t, 0, w}, {t, 0, -w}}},
             kArrowLines);
}

void SpaceLines::SetAxes(std::span<const Vector3, 7> alongX, std::span<const uint16_t> indices,
                         std::array<Color32, 3> colors) {
    Vector3 points[21];
    for (int i = 0; const auto &[along, a, b] : alongX) {
        points[i] = {along, a, b};
        points[7 + i] = {a, along, b};
        points[14 + i++] = {a, b, along};
    }
    std::vector<uint16_t> ends;
    for (const int axis : {2, 0, 1})
        for (const uint16_t index : indices) ends.push_back(uint16_t(7 * axis + index));
    SetShape(LineType::Indexed, points, ends);
    for (int32_t i = 0; i < 21; ++i) SetVertexColor(i, colors[i / 7]);
}

void SpaceLines::InitAxes(float length, bool simple) {
    constexpr std::array<Color32, 3> kColors = {0xFFC80000, 0xFF00B000, 0xFF0000E0};
    if (vertices_.empty()) hasVertexColors_ = true;
    const float head = kShaftShare * length;
    if (!simple)
        return SetAxes(MakeAxis(-0.1f * length, head, length, head, kHeadShare * length), kArrowLines, kColors);
    SetShape(LineType::List, {{{0, 0, 0}, {length, 0, 0}, {0, 0, 0}, {0, length, 0}, {0, 0, 0}, {0, 0, length}}});
    for (int32_t i = 0; i < 6; ++i) SetVertexColor(i, kColors[i / 2]);
}

void SpaceLines::InitAxesGizmo(float length) {
    SetAxes(MakeAxis(0, 0.2777778f * length, length, length - length / 6, 0.1f * length), kGizmoLines,
            {0x00FF0000, 0x0000BF00, 0x000000FF});
}

// `across` and `along` are the edges of a cell.
void SpaceLines::SetGrid(Vector3 across, Vector3 along, int32_t columns, int32_t rows) {
    if (columns < 0 || rows < 0) return;
    Prepare(LineType::List, int64_t(columns) + rows + 2);
    const Vector3 halfAcross = across * (float(columns) / 2), halfAlong = along * (float(rows) / 2);
    int32_t vertex = 0;
    const auto addLines = [&](int32_t cells, const Vector3 &step, const Vector3 &start, const Vector3 &reach) {
        for (int32_t i = 0; i <= cells && HasVertex(vertex); ++i) {
            SetVertex(vertex++, step * float(i) - start - reach);
            SetVertex(vertex++, step * float(i) - start + reach);
        }
    };
    addLines(columns, across, halfAcross, halfAlong);
    addLines(rows, along, halfAlong, halfAcross);
}

void SpaceLines::InitGridXY(float cellWidth, float cellHeight, int32_t columns, int32_t rows) {
    SetGrid({cellWidth, 0, 0}, {0, cellHeight, 0}, columns, rows);
}

void SpaceLines::InitGridXZ(float cellWidth, float cellDepth, int32_t columns, int32_t rows) {
    SetGrid({cellWidth, 0, 0}, {0, 0, cellDepth}, columns, rows);
}

} // namespace kivo::world
