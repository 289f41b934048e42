#include "engine/collision/objects/ColSurface.h"

#include "engine/collision/ColSystem.h"
#include "engine/collision/objects/ColMesh.h"

#include <BulletCollision/NarrowPhaseCollision/btRaycastCallback.h>
#include <LinearMath/btAabbUtil2.h>

#include <map>

namespace kivo::collision {

namespace {

constexpr float kWholeWay = 1;

class Forwarder final : public IColSurface::IVisitor {
public:
    explicit Forwarder(btTriangleCallback &callback) : callback_(callback) {}

    // Physics space is mirrored, so reverse the order of the corners.
    void OnTriangle(int index, const Vector3 (&corners)[3]) override {
        btVector3 triangle[] = {ToPhysics(corners[2]), ToPhysics(corners[1]), ToPhysics(corners[0])};
        callback_.processTriangle(triangle, 0, index);
    }

private:
    btTriangleCallback &callback_;
};

} // namespace

const btVector3 ColSurface::Shape::kUnscaled(1, 1, 1);

ColSurface::Shape::Shape(std::shared_ptr<const IColSurface> surface)
    : surface_(std::move(surface)), bounds_(surface_->GetBounds()) {
    m_shapeType = FAST_CONCAVE_MESH_PROXYTYPE; // Bullet takes the custom type for a distance field
}

void ColSurface::Shape::getAabb(const btTransform &pose, btVector3 &min, btVector3 &max) const {
    btTransformAabb(Unconverted(bounds_.half), getMargin(), pose * TranslationTo(ToPhysics(bounds_.GetCenter())), min,
                    max);
}

// Bullet passes the box around the whole path. For rays and sweeps, use the path itself: a long one touches far fewer
// triangles than its box.
void ColSurface::Shape::processAllTriangles(btTriangleCallback *callback, const btVector3 &min,
                                            const btVector3 &max) const {
    btVector3 from = (min + max) / 2, to = from;
    const float *end = &kWholeWay;
    if (const auto *ray = dynamic_cast<const btTriangleRaycastCallback *>(callback)) {
        from = ray->m_from, to = ray->m_to, end = &ray->m_hitFraction;
    } else if (const auto *sweep = dynamic_cast<const btTriangleConvexcastCallback *>(callback)) {
        // Ignore the sweep's hit fraction: because of the margin, a triangle is hit before the box gets there.
        from = sweep->m_triangleToWorld.invXform(sweep->m_convexShapeFrom.getOrigin());
        to = sweep->m_triangleToWorld.invXform(sweep->m_convexShapeTo.getOrigin());
    }
    btVector3 low = from, high = from;
    low.setMin(to), high.setMax(to);
    const AABB reach = ToWorldBox(min - low, max - high);
    Forwarder forwarder(*callback);
    surface_->Visit({{ToWorld(from), ToWorld(to - from)}, reach.min, reach.max, end}, forwarder);
}

ColSurface::ColSurface(std::shared_ptr<const IColSurface> surface)
    : ColObject(ColKind::Mesh, ColMesh::kFriction), shape_(std::move(surface)),
      color_(GetColSystem().GetDefaults().triangleColor) {
    setCollisionShape(&shape_);
}

std::shared_ptr<ColMeshData> ColSurface::GetMeshData() const {
    struct Copier final : btTriangleCallback {
        void processTriangle(btVector3 *triangle, int, int) override {
            for (const btVector3 &corner : std::span(triangle, 3)) {
                const auto [known, isNew] = places.try_emplace({corner.x(), corner.y(), corner.z()}, places.size());
                if (isNew) data->vertices.push_back(corner);
                data->indices.push_back(known->second);
            }
        }
        std::map<std::array<float, 3>, int32_t> places;
        std::shared_ptr<ColMeshData> data = std::make_shared<ColMeshData>();
    } copier;
    btVector3 min, max;
    shape_.getAabb(btTransform::getIdentity(), min, max);
    shape_.processAllTriangles(&copier, min, max);
    copier.data->colors.assign(size_t(copier.data->GetTriangleCount()), color_);
    copier.data->BuildShape();
    return copier.data;
}

} // namespace kivo::collision
