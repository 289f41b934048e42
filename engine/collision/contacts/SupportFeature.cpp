#include "engine/collision/contacts/SupportFeature.h"

#include <BulletCollision/CollisionShapes/btBoxShape.h>
#include <BulletCollision/CollisionShapes/btCapsuleShape.h>
#include <BulletCollision/CollisionShapes/btCylinderShape.h>

namespace kivo::collision {

namespace {

constexpr btScalar kStanding = 0.7f; // sine of the lean up to which a cylinder stands on its face
// A cylinder that leans by less than this only trembles, and keeps its corners. With new corners in each substep it
// would rock.
constexpr btScalar kUpright = 0.01f;

Polygon FindBoxFeature(btVector3 corner, const btVector3 &down) {
    const int axis = down.absolute().maxAxis(), u = (axis + 1) % 3, v = (axis + 2) % 3;
    corner[axis] = std::copysign(corner[axis], down[axis]);
    Polygon face;
    for (const int turned : {u, v, u, v}) {
        corner[turned] = -corner[turned];
        face.push_back(corner);
    }
    return face;
}

Polygon FindCylinderFeature(const btVector3 &half, const btVector3 &down) {
    const btVector3 end(0, std::copysign(half.y(), down.y()), 0);
    btVector3 across(down.x(), 0, down.z());
    const btScalar lean = across.length();
    across = lean > kUpright ? across * (half.x() / lean) : btVector3(half.x(), 0, 0);
    if (lean >= kStanding) return {across + end, across - end};
    const btVector3 along(-across.z(), 0, across.x());
    return {end + across, end + along, end - across, end - along};
}

} // namespace

Polygon FindSupportFeature(const btConvexShape &shape, const btVector3 &down) {
    switch (shape.getShapeType()) {
    case BOX_SHAPE_PROXYTYPE:
        return FindBoxFeature(static_cast<const btBoxShape &>(shape).getHalfExtentsWithMargin(), down);
    case CYLINDER_SHAPE_PROXYTYPE:
        return FindCylinderFeature(static_cast<const btCylinderShape &>(shape).getHalfExtentsWithMargin(), down);
    case CAPSULE_SHAPE_PROXYTYPE: {
        const auto &capsule = static_cast<const btCapsuleShape &>(shape);
        const btVector3 end(0, capsule.getHalfHeight(), 0), side = down * capsule.getRadius();
        return {side - end, side + end};
    }
    default:
        return {shape.localGetSupportingVertex(down)};
    }
}

Polygon Clip(const Polygon &polygon, const btVector3 &edge, const btVector3 &inwards, btScalar tolerance) {
    Polygon clipped;
    const auto getDistance = [&](const btVector3 &corner) { return (corner - edge).dot(inwards) + tolerance; };
    for (size_t i = 0; i < polygon.size(); ++i) {
        const btVector3 &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
        const btScalar ofA = getDistance(a), ofB = getDistance(b);
        if (ofA >= 0) clipped.push_back(a);
        const bool isLineBack = polygon.size() == 2 && i == 1;
        if ((ofA < 0) != (ofB < 0) && !isLineBack) clipped.push_back(a + (b - a) * (ofA / (ofA - ofB)));
    }
    return clipped;
}

} // namespace kivo::collision
