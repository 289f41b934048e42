#pragma once

#include "engine/detour/debug/DebugDrawKivo.h"

namespace kivo::detour {

class DetourMesh;

// The parts of a mesh that can be shown. The last two only show the tile that DetourMesh::BuildTile has built last.
enum class DrawKind { Mesh, Voxels, DetailMesh };

// The debug view of one scene's navigation. What is drawn into it stays until it is cleared. Main thread only.
class DetourDebugRenderer {
public:
    void BeginGeometry() { draw_.Clear(); }
    void DrawMesh(const DetourMesh &mesh, DrawKind kind);
    // Replaces all triangles by the open polygons of the mesh. Those of the marked tiles have another color.
    void DrawTiles(const DetourMesh &mesh, std::span<const Cell> marked);
    // Replaces the path that was shown before.
    void ShowPath(const DetourMesh &mesh);
    void SetHideLinesAndPoints(bool hide) { draw_.hidesLinesAndPoints = hide; }

    void Render();
    // Also removes the path, and releases the device resources.
    void Clear();

private:
    DebugDrawKivo draw_;
    PrimitiveBatch boxes_{render::PrimitiveKind::LineList, true};
    PrimitiveBatch ribbon_{render::PrimitiveKind::TriangleList, true},
        marks_{render::PrimitiveKind::TriangleList, true};
};

} // namespace kivo::detour
