#pragma once

#include "engine/math3d/Vector.h"

#include <LinearMath/btIDebugDraw.h>

#include <cstdint>
#include <vector>

class btCollisionWorld;

namespace kivo::render {
class IPrimitives;
}

namespace kivo::collision {

// Gathers the outlines of a world's shapes and joints that come near a point, and draws them as one batch of lines,
// which grows as they need. There has to be a renderer for as long as it lives.
class ColDebugDraw final : public btIDebugDraw {
public:
    static constexpr size_t kMostLines = 400000;

    ~ColDebugDraw() override;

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
    struct Line {
        math3d::Vector3 from, to;
        uint32_t color;
    };

    bool MakeRoom();

    int mode_ = DBG_DrawWireframe | DBG_DrawConstraints | DBG_DrawConstraintLimits;
    std::vector<Line> lines_;
    render::IPrimitives *batch_ = nullptr;
    size_t room_ = 0; // of the batch
};

} // namespace kivo::collision
