#include "engine/physics2d/box/KivoDebugDrawer.h"

#include "engine/math3d/Angles.h"

#include <box2d/b2_world.h>

namespace kivo::physics2d {

void KivoDebugDrawer::Draw(b2World &world) {
    world.DebugDraw();
    lines_.Draw(true); // over the main view, whatever scripts have drawn before
}

void KivoDebugDrawer::DrawSegment(const b2Vec2 &from, const b2Vec2 &to, const b2Color &color) {
    lines_.Add({from.x, from.y, 0}, {to.x, to.y, 0}, {color.r, color.g, color.b, 1});
}

void KivoDebugDrawer::DrawPolygon(const b2Vec2 *vertices, int32 count, const b2Color &color) {
    if (size_t(count) >= lines_.GetRoom()) return;
    for (int i = 0; i < count; ++i) DrawSegment(vertices[i], vertices[(i + 1) % count], color);
}

void KivoDebugDrawer::DrawCircle(const b2Vec2 &center, float radius, const b2Color &color) {
    constexpr int kSides = 16;
    b2Vec2 corners[kSides];
    for (int i = 0; i < kSides; ++i) {
        const b2Rot turn(float(i) * math3d::kTurn / kSides); // clockwise from the top
        corners[i] = center + radius * b2Vec2(turn.s, turn.c);
    }
    DrawPolygon(corners, kSides, color);
}

} // namespace kivo::physics2d
