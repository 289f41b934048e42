#pragma once

#include "engine/detour/debug/DebugDrawKivo.h"

namespace kivo::detour {

class DetourMesh;

// What of a mesh is shown. The last two are of the tile that it has last built by itself.
enum class DrawKind { Mesh, Voxels, DetailMesh };

// The debug view of one scene's navigation. What is drawn into it stays until it is cleared. Main thread only.
class DetourDebugRenderer {
public:
    void BeginGeometry() { draw_.Clear(); }
    void DrawMesh(const DetourMesh &mesh, DrawKind kind);
    // In place of all triangles so far: the open polygons, those of these tiles in another colour.
    void DrawTiles(const DetourMesh &mesh, std::span<const Cell> marked);
    // In place of the one before.
    void ShowPath(const DetourMesh &mesh);
    void SetHideLinesAndPoints(bool hide) { draw_.hidesLinesAndPoints = hide; }

    void Render();
    // The path too, and all that it has on the device.
    void Clear();

private:
    DebugDrawKivo draw_;
    Sketch boxes_{render::PrimitiveKind::LineList, true};
    Sketch ribbon_{render::PrimitiveKind::TriangleList, true}, marks_{render::PrimitiveKind::TriangleList, true};
};

} // namespace kivo::detour
