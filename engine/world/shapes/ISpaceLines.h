#pragma once

#include "engine/math3d/Color.h"
#include "engine/math3d/Vector.h"
#include "engine/world/space/IVisibleObject.h"

#include <optional>
#include <span>

namespace kivo::world {

// Any other value draws nothing.
enum class LineType : uint8_t { List = 1, Strip = 2, Indexed = 3 };

// Lines for debugging and editing, in the local space of the node. Every object of the type TypeId::kLine implements
// this interface. It is never culled, and uploads all of its vertices for each draw. A vertex, index or line out of
// range is ignored.
class ISpaceLines : public IVisibleObject {
public:
    using Vector3 = math3d::Vector3;
    using Color32 = math3d::Color32;

    // Allocates space for lines, and discards the old ones. For lists and strips, only `lines` counts, or `vertices` if
    // `lines` is 0. Indexed lines need both.
    virtual bool Init(int32_t lines, int32_t vertices) = 0;

    // --- Shapes. An object that already has space keeps it and its line type, and takes what fits of the shape

    virtual void InitRect(float width, float height) = 0; // these three are in the plane of x and y
    virtual void InitArc(float radius, float degrees, int32_t segments) = 0;
    void InitCircle(float radius, int32_t segments) { InitArc(radius, 360, segments); }
    // A sphere of radius 1: the triangles of an octahedron that is subdivided twice. Fails if the object already has
    // space.
    virtual void InitSphere() = 0;
    virtual void InitBox(const Vector3 &half, const Vector3 &center = {}) = 0;
    virtual void InitBoxCorners(const Vector3 &half, const Vector3 &center = {}) = 0;
    virtual void InitCross(float size) = 0;
    virtual void InitArrow(float length) = 0; // along x
    // Red, green and blue axes. Without heads if `simple` is set.
    virtual void InitAxes(float length, bool simple) = 0;
    virtual void InitAxesGizmo(float length) = 0;
    virtual void InitGridXY(float cellWidth, float cellHeight, int32_t columns, int32_t rows) = 0;
    virtual void InitGridXZ(float cellWidth, float cellDepth, int32_t columns, int32_t rows) = 0;

    // --- Editing. Without vertex colors, all vertices have the color of the object

    virtual void SetVertex(int32_t index, const Vector3 &position, std::optional<Color32> color = {}) = 0;
    virtual void GetVertex(int32_t index, Vector3 &position, Color32 *color = nullptr) const = 0;
    virtual void SetVertexColor(int32_t index, Color32 color) = 0;
    virtual Color32 GetVertexColor(int32_t index) const = 0;
    virtual void SetIndex(int32_t index, int32_t vertex) = 0;
    virtual void GetLine(int32_t line, Vector3 &a, Vector3 &b) const = 0;
    // Transforms each vertex of these lines once. A `first` out of range means 0. A `count` below 0 or too large means
    // all lines from `first` on.
    virtual void Transform(const math3d::Matrix &matrix, int32_t first = 0, int32_t count = -1) = 0;
    // Sets all bytes to 0.
    virtual void Clear() = 0;
    // Three floats for each vertex, followed by its color in the device's order if there are vertex colors.
    virtual std::span<std::byte> GetVertexData() = 0;
    virtual int32_t GetVertexCount() const = 0;
    virtual std::span<const uint16_t> GetIndexData() const = 0;
    int32_t GetIndexCount() const { return int32_t(GetIndexData().size()); }

    // --- Drawing

    // Sets the color of the object and of every vertex.
    virtual void SetColor(Color32 color) = 0;
    virtual Color32 GetColor() const = 0;
    // Draws the lines after the scene, and over it.
    virtual void SetTopMost(bool on) = 0;
    // With 0 no line is drawn, with any other count all are.
    virtual void SetLineCount(int32_t count) = 0;
    virtual int32_t GetLineCount() const = 0;
};

} // namespace kivo::world
