#pragma once

#include "engine/render/geometry/LineDrawer.h"

#include <box2d/b2_draw.h>

class b2World;

namespace kivo::physics2d {

// Draws the library's outlines. A shape that no longer fits is left out whole.
class KivoDebugDrawer final : public b2Draw {
public:
    KivoDebugDrawer() { SetFlags(e_shapeBit | e_jointBit); }

    void Draw(b2World &world);

    void DrawPolygon(const b2Vec2 *vertices, int32 count, const b2Color &color) override;
    void DrawSolidPolygon(const b2Vec2 *vertices, int32 count, const b2Color &color) override {
        DrawPolygon(vertices, count, color);
    }
    void DrawCircle(const b2Vec2 &centre, float radius, const b2Color &color) override;
    void DrawSolidCircle(const b2Vec2 &centre, float radius, const b2Vec2 &, const b2Color &color) override {
        DrawCircle(centre, radius, color);
    }
    void DrawSegment(const b2Vec2 &from, const b2Vec2 &to, const b2Color &color) override;
    void DrawTransform(const b2Transform &) override {}
    // Its size is in pixels, of which the lines know nothing; the joint's other lines end there.
    void DrawPoint(const b2Vec2 &, float, const b2Color &) override {}

private:
    static constexpr size_t kMostLines = 20000;

    render::LineDrawer lines_{kMostLines};
};

} // namespace kivo::physics2d
