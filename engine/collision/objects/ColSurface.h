/*
 * Lets Bullet collide with triangles that a surface supplies on request. For each query, the
 * nested shape converts the region to world space, lets the surface visit it, and passes the
 * triangles on in physics space. GetMeshData uses the same path to copy them all.
 */
#pragma once

#include "engine/collision/IColSurface.h"
#include "engine/collision/objects/ColObject.h"

#include <BulletCollision/CollisionShapes/btConcaveShape.h>

namespace kivo::collision {

// A body whose triangles are stored elsewhere, see IColSurface. All have the system's default color.
class ColSurface final : public ColObject {
public:
    explicit ColSurface(std::shared_ptr<const IColSurface> surface);

    uint32_t GetTriangleColor(int) const override { return color_; }
    // Builds a new copy on each call, in which corners with equal coordinates share one vertex.
    std::shared_ptr<ColMeshData> GetMeshData() const override;

private:
    class Shape final : public btConcaveShape {
    public:
        explicit Shape(std::shared_ptr<const IColSurface> surface);

        void processAllTriangles(btTriangleCallback *callback, const btVector3 &min,
                                 const btVector3 &max) const override;
        void getAabb(const btTransform &pose, btVector3 &min, btVector3 &max) const override;
        void setLocalScaling(const btVector3 &) override {}
        const btVector3 &getLocalScaling() const override { return kUnscaled; }
        void calculateLocalInertia(btScalar, btVector3 &inertia) const override { inertia.setZero(); }
        const char *getName() const override { return "Surface"; }

    private:
        static const btVector3 kUnscaled;

        const std::shared_ptr<const IColSurface> surface_;
        // Read once in the constructor, so the surface must not outgrow it later.
        const AABB bounds_;
    };

    Shape shape_;
    const uint32_t color_;
};

} // namespace kivo::collision
