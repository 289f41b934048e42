#pragma once

#include "engine/render/geometry/LineDrawer.h"

#include <box2d/b2_draw.h>

class b2World;

namespace kivo::physics2d {

// Draws the outlines that Box2D provides. A shape for which there is not enough room is left out completely.
class KivoDebugDrawer final : public b2Draw {
public:
    KivoDebugDrawer() { SetFlags(e_shapeBit | e_jointBit); }

    void Draw(b2World &world);

    void DrawPolygon(const b2Vec2 *vertices, int32 count, const b2Color &color) override;
    void DrawSolidPolygon(const b2Vec2 *vertices, int32 count, const b2Color &color) override {
        DrawPolygon(vertices, count, color);
    }
    void DrawCircle(const b2Vec2 &center, float radius, const b2Color &color) override;
    void DrawSolidCircle(const b2Vec2 &center, float radius, const b2Vec2 &, const b2Color &color) override {
        DrawCircle(center, radius, color);
    }
    void DrawSegment(const b2Vec2 &from, const b2Vec2 &to, const b2Color &color) override;
    void DrawTransform(const b2Transform &) override {}
    // Not drawn, because its size is in pixels, and lines only have world coordinates. The other lines of the joint end
    // there.
    void DrawPoint(const b2Vec2 &, float, const b2Color &) override {}

private:
    static constexpr size_t kMaxLines = 20000;

    render::LineDrawer lines_{kMaxLines};
};

} // namespace kivo::physics2d
