#pragma once

#include "engine/render/geometry/LineDrawer.h"

#include <LinearMath/btIDebugDraw.h>

class btCollisionWorld;

namespace kivo::collision {

// Draws the outlines of a world's shapes and joints that come near a point.
class ColDebugDraw final : public btIDebugDraw {
public:
    void Draw(btCollisionWorld &world);

    void drawLine(const btVector3 &from, const btVector3 &to, const btVector3 &color) override;
    void drawContactPoint(const btVector3 &, const btVector3 &, btScalar, int, const btVector3 &) override {}
    void reportErrorWarning(const char *text) override;
    void draw3dText(const btVector3 &, const char *) override {}
    void setDebugMode(int mode) override { mode_ = mode; }
    int getDebugMode() const override { return mode_; }

    math3d::Vector3 center;
    float radius = 200;

private:
    static constexpr size_t kMaxLines = 400000;

    int mode_ = DBG_DrawWireframe | DBG_DrawConstraints | DBG_DrawConstraintLimits;
    render::LineDrawer lines_{kMaxLines};
};

} // namespace kivo::collision
