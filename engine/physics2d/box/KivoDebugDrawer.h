#pragma once

#include <box2d/b2_draw.h>

namespace kivo::render {
class IPrimitives;
}

namespace kivo::physics2d {

// Gathers the library's outlines in one batch of lines, which is made when it is first wanted. A shape that no longer
// fits is left out whole.
class KivoDebugDrawer final : public b2Draw {
public:
    static constexpr int kMostLines = 20000;

    KivoDebugDrawer() { SetFlags(e_shapeBit | e_jointBit); }
    ~KivoDebugDrawer() override;

    // False when there is nothing to draw with.
    bool Begin();
    void End();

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
    render::IPrimitives *lines_ = nullptr;
    int count_ = 0;
};

} // namespace kivo::physics2d
