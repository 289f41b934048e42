#include "engine/detour/debug/DetourDebugRenderer.h"

#include "engine/detour/mesh/DetourMesh.h"

#include <DetourDebugDraw.h>
#include <RecastDebugDraw.h>

namespace kivo::detour {

namespace {

constexpr uint32_t kBoxColor = 0xFF00FFC0, kMarkColor = 0xFF00FF00, kRibbonColor = 0xFF0000FF;
constexpr size_t kMaxShownSegments = 254;
constexpr float kHalfWidth = 5, kArrowLength = 7;
constexpr Vector3 kAboveRibbon = {0, 2, 0};

void DrawVolume(DebugDrawKivo &draw, const ConvexVolume &volume) {
    const auto low = [&](const Vector3 &point) { return Vector3{point.x, volume.lowest, point.z}; };
    const auto high = [&](const Vector3 &point) { return Vector3{point.x, volume.highest, point.z}; };
    const auto add = [&](duDebugDrawPrimitives kind, int alpha, bool isDark, std::initializer_list<Vector3> corners) {
        const unsigned color = duIntToCol(volume.area, alpha);
        draw.begin(kind, 1);
        for (const Vector3 &corner : corners) draw.Add(corner, isDark ? duDarkenCol(color) : color);
    };
    for (Vector3 before = volume.points.back(); const Vector3 &point : volume.points) {
        add(DU_DRAW_TRIS, 32, false, {high(volume.points[0]), high(point), high(before)});
        add(DU_DRAW_TRIS, 32, true, {low(before), high(before), high(point), low(before), high(point), low(point)});
        add(DU_DRAW_LINES, 220, false, {high(before), high(point)});
        add(DU_DRAW_LINES, 220, true, {low(before), low(point), low(before), high(before)});
        add(DU_DRAW_POINTS, 255, true, {point + Vector3{0, 0.1f, 0}, low(point), high(point)});
        before = point;
    }
}

void AddBox(PrimitiveBatch &lines, const Vector3 &center, const Vector3 &half) {
    const auto corner = [&](int bits) {
        return center + Vector3{bits & 1 ? half.x : -half.x, bits & 2 ? half.y : -half.y, bits & 4 ? half.z : -half.z};
    };
    for (int bits = 0; bits < 8; ++bits)
        for (const int axis : {1, 2, 4})
            if (!(bits & axis)) lines.Add({corner(bits), corner(bits | axis)}, kBoxColor);
}

} // namespace

void DetourDebugRenderer::DrawMesh(const DetourMesh &mesh, DrawKind kind) {
    draw_.origin = mesh.GetOrigin();
    const NavBuildResults &build = mesh.GetLastBuild();
    if (kind == DrawKind::Voxels && build.solid) duDebugDrawHeightfieldWalkable(&draw_, *build.solid);
    if (kind == DrawKind::DetailMesh && build.details) duDebugDrawPolyMeshDetail(&draw_, *build.details);
    if (kind != DrawKind::Mesh || !mesh.GetTiles()) return;
    duDebugDrawNavMesh(&draw_, mesh.GetTiles()->GetMesh(), DU_DRAWNAVMESH_OFFMESHCONS);
    for (const ConvexVolume &volume : mesh.GetConvexVolumes()) DrawVolume(draw_, volume);
}

void DetourDebugRenderer::DrawTiles(const DetourMesh &mesh, std::span<const Cell> marked) {
    draw_.ClearTriangles();
    draw_.origin = mesh.GetOrigin();
    draw_.begin(DU_DRAW_TRIS, 1);
    mesh.ForEachTriangle([&](const Triangle &triangle, uint16_t flags, Cell cell) {
        if (flags == 0) return;
        for (const Vector3 &corner : triangle)
            draw_.Add(corner, std::ranges::count(marked, cell) ? 0x4000FF00 : 0x40C0FF00);
    });
}

void DetourDebugRenderer::ShowPath(const DetourMesh &mesh) {
    for (PrimitiveBatch *sketch : {&boxes_, &ribbon_, &marks_}) sketch->Clear();
    const DetourMesh::Path &path = mesh.GetLastPath();
    const Vector3 &pick = mesh.GetDetourConfig().PickExtension;
    for (const Vector3 &end : {path.start, path.end}) AddBox(boxes_, end, {2 * pick.x, pick.y, 2 * pick.z});
    if (path.count == 0) return;

    for (size_t i = 0; i < std::min(path.count - 1, kMaxShownSegments); ++i) {
        const Vector3 &from = path.corners[i], &to = path.corners[i + 1], mark = from + kAboveRibbon;
        const Vector3 direction = Vector3{to.x - from.x, 0, to.z - from.z}.Normalized(),
                      side = Vector3{direction.z, 0, -direction.x} * kHalfWidth;
        marks_.Add({mark + side, mark + direction * kArrowLength, mark - side}, kMarkColor);
        ribbon_.Add({from + side, from - side, to + side, from - side, to + side, to - side}, kRibbonColor);
    }
    const Vector3 goal = path.corners[path.count - 1] + kAboveRibbon, across = {kHalfWidth, 0, kHalfWidth},
                  back = {-kHalfWidth, 0, kHalfWidth};
    marks_.Add({goal - back, goal + across, goal + back, goal + back, goal - back, goal - across}, kMarkColor);
}

void DetourDebugRenderer::Render() {
    draw_.Render();
    for (PrimitiveBatch *sketch : {&ribbon_, &marks_, &boxes_}) sketch->Render();
}

void DetourDebugRenderer::Clear() {
    draw_.Clear();
    for (PrimitiveBatch *sketch : {&boxes_, &ribbon_, &marks_}) sketch->Clear();
}

} // namespace kivo::detour
