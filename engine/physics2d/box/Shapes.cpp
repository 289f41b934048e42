#include "engine/physics2d/box/Shapes.h"

#include "engine/common/log/LogPrint.h"
#include "engine/physics2d/box/Limits.h"

#include <box2d/b2_circle_shape.h>
#include <box2d/b2_polygon_shape.h>

#include <algorithm>
#include <vector>

namespace kivo::physics2d {

namespace {

using Points = std::vector<b2Vec2>;

constexpr float kMinSize = 1e-4f; // radius or edge
constexpr double kMinArea = 1e-6; // relative to the square of the polygon's extent

// Twice the area of the triangle; positive counter-clockwise.
double Turn(b2Vec2 a, b2Vec2 b, b2Vec2 c) {
    return (double(b.x) - a.x) * (double(c.y) - a.y) - (double(b.y) - a.y) * (double(c.x) - a.x);
}

// Counter-clockwise: the lower chain from the left, then the upper one back.
Points ConvexHull(Points points) {
    std::ranges::sort(points, {}, [](b2Vec2 point) { return std::pair(point.x, point.y); });
    Points hull;
    for (int chain = 0; chain < 2; ++chain, std::ranges::reverse(points)) {
        const size_t start = hull.size();
        for (b2Vec2 point : points) {
            while (hull.size() >= start + 2 && Turn(hull[hull.size() - 2], hull.back(), point) <= 0) hull.pop_back();
            hull.push_back(point);
        }
        hull.pop_back();
    }
    for (size_t i = 0; i < hull.size() && hull.size() > 1; ++i)
        if (b2Distance(hull[i], hull[(i + 1) % hull.size()]) < kMinSize) hull.erase(hull.begin() + long(i--));
    return hull;
}

// Box2D's own function for hulls ends the process if the points are nearly collinear.
ShapePtr MakeHull(const Points &points) {
    if (!std::ranges::all_of(points, [](b2Vec2 point) { return IsWithin(FromBox(point), kMaxShapeSize); }))
        return nullptr;
    const Points hull = ConvexHull(points);
    double area = 0, extent = 1, x = 0, y = 0;
    for (size_t i = 1; i + 1 < hull.size(); ++i) {
        const double part = Turn(hull[0], hull[i], hull[i + 1]) / 2;
        area += part;
        x += part * (double(hull[0].x) + hull[i].x + hull[i + 1].x) / 3;
        y += part * (double(hull[0].y) + hull[i].y + hull[i + 1].y) / 3;
    }
    for (b2Vec2 point : hull) extent = std::max<double>(extent, b2Distance(hull[0], point));
    if (area < kMinArea * extent * extent) return nullptr;

    auto polygon = std::make_unique<b2PolygonShape>();
    polygon->m_count = int(hull.size());
    polygon->m_centroid = {float(x / area), float(y / area)};
    for (size_t i = 0; i < hull.size(); ++i) {
        polygon->m_vertices[i] = hull[i];
        polygon->m_normals[i] = b2Cross(hull[(i + 1) % hull.size()] - hull[i], 1.0f);
        polygon->m_normals[i].Normalize();
    }
    return polygon;
}

ShapePtr MakeLine(b2Vec2 from, b2Vec2 to) {
    b2Vec2 side = b2Cross(to - from, 1.0f);
    const float length = side.Normalize();
    side *= std::max(b2_linearSlop, length * 1e-5f);
    return MakeHull({from - side, from + side, to - side, to + side});
}

} // namespace

ShapeSize GetSize(const b2Shape &shape) {
    if (shape.GetType() == b2Shape::e_circle)
        return {shape.m_radius, shape.m_radius + static_cast<const b2CircleShape &>(shape).m_p.Length()};
    if (shape.GetType() != b2Shape::e_polygon) return {};
    const auto &polygon = static_cast<const b2PolygonShape &>(shape);
    ShapeSize size = {kMaxShapeSize, 0};
    for (int32 i = 0; i < polygon.m_count; ++i) {
        const b2Vec2 corner = polygon.m_vertices[i];
        size.thickness = std::min(size.thickness, b2Dot(polygon.m_normals[i], corner - polygon.m_centroid));
        size.reach = std::max(size.reach, corner.Length());
    }
    return size;
}

ShapePtr MakeCircle(float radius, const Vector2 &center) {
    if (!(radius >= kMinSize && radius <= kMaxShapeSize) || !IsWithin(center, kMaxShapeSize)) return nullptr;
    auto circle = std::make_unique<b2CircleShape>();
    circle->m_radius = radius;
    circle->m_p = ToBox(center);
    return circle;
}

ShapePtr MakeBox(const Vector2 &halfSize, const Vector2 &center) {
    if (halfSize.x <= 0 || halfSize.y <= 0) return nullptr;
    const b2Vec2 low = ToBox(center) - ToBox(halfSize), high = ToBox(center) + ToBox(halfSize);
    return MakeHull({low, {high.x, low.y}, high, {low.x, high.y}});
}

ShapePtr MakePolygon(std::span<const Vector2> points) {
    if (points.size() < kMinPoints || points.size() > kMaxPoints) {
        common::LogError("PhySys2D::CreatePolygon failed: max points %d, min points %d", int(kMaxPoints),
                         int(kMinPoints));
        return nullptr;
    }
    Points corners(points.size());
    std::ranges::transform(points, corners.begin(), ToBox);
    return corners.size() == 2 ? MakeLine(corners[0], corners[1]) : MakeHull(corners);
}

} // namespace kivo::physics2d
