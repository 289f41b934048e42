#pragma once

#include "engine/detour/mesh/TileCells.h"
#include "engine/render/geometry/IPrimitives.h"

#include <DebugDraw.h>

#include <memory>
#include <vector>

namespace kivo::detour {

// Lines or triangles for debugging, each with a single color. They are blended, and drawn slightly in front of the
// surface on which they lie. Main thread only.
class PrimitiveBatch {
public:
    PrimitiveBatch(render::PrimitiveKind kind, bool isTwoSided, uint8_t alpha = 255)
        : kind_(kind), isTwoSided_(isTwoSided), alpha_(alpha) {}

    // Adds the corners of one or more whole primitives. The color is 0xAARRGGBB.
    void Add(std::initializer_list<Vector3> corners, uint32_t color);
    void Clear();
    // Draws into the current render step.
    void Render();

private:
    struct Vertex {
        Vector3 position;
        uint32_t color;
    };
    struct Release {
        void operator()(render::IPrimitives *primitives) const;
    };

    void Upload();

    const render::PrimitiveKind kind_;
    const bool isTwoSided_;
    const uint8_t alpha_;
    std::vector<Vertex> vertices_;
    bool isChanged_ = false;
    std::unique_ptr<render::IPrimitives, Release> primitives_;
};

// Receives the debug drawing of the Recast and Detour libraries, and keeps it until it is cleared. Red is
// the low byte of a color, and green and blue are swapped on the screen. Widths, sizes, textures, and the depth mask
// are ignored.
class DebugDrawKivo final : public duDebugDraw {
public:
    bool hidesLinesAndPoints = false;
    Vector3 origin; // added to the positions that follow

    void Clear();
    void ClearTriangles() { triangles_.Clear(); }
    void Render();

    void depthMask(bool) override {}
    void texture(bool) override {}
    void begin(duDebugDrawPrimitives kind, float) override { kind_ = kind, count_ = 0; }
    void vertex(const float *position, unsigned color) override;
    void vertex(const float x, const float y, const float z, unsigned color) override { Add({x, y, z}, color); }
    void vertex(const float *position, unsigned color, const float *) override { vertex(position, color); }
    void vertex(const float x, const float y, const float z, unsigned color, const float, const float) override {
        Add({x, y, z}, color);
    }
    void end() override {}

    void Add(const Vector3 &position, unsigned color);

private:
    using Kind = render::PrimitiveKind;

    PrimitiveBatch triangles_{Kind::TriangleList, false}, lines_{Kind::LineList, true};
    PrimitiveBatch quads_{Kind::TriangleList, true, 0x80}, points_{Kind::TriangleList, true, 0x80};
    // The current, incomplete primitive. It has the color of its first corner.
    duDebugDrawPrimitives kind_ = DU_DRAW_POINTS;
    Vector3 corners_[4];
    int count_ = 0;
    uint32_t color_ = 0;
};

} // namespace kivo::detour
