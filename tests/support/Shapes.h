#pragma once

#include "engine/math3d/Vector.h"

#include <array>
#include <cmath>
#include <cstdint>
#include <numbers>
#include <vector>

namespace kivo::tests {

struct ShapeVertex {
    math3d::Vector3 position, normal;
    math3d::Vector2 uv; // from the top left; used for all UV channels of a mesh
    uint32_t color = 0xFFFFFFFF;
    math3d::Vector3 tangent = {1, 0, 0};
    std::array<uint8_t, 4> bones = {0, 255, 255, 255};
    std::array<float, 4> weights = {1, 0, 0, 0};
};

// Triangles for a model file. The front is the side from which the corners appear clockwise:
//
//     Shape::Square(1).Moved({0, 0, 4}).Add(Shape::Box({1, 2, 1}))
struct Shape {
    using Vector3 = math3d::Vector3;

    std::vector<ShapeVertex> vertices;
    std::vector<uint16_t> indices;

    // `at(u, v)` returns the vertices, for u and v from 0 to 1. On the front, u points to the right and v down.
    template <class At>
    static Shape Grid(int columns, int rows, At at) {
        Shape shape;
        for (int row = 0; row <= rows; ++row)
            for (int column = 0; column <= columns; ++column)
                shape.vertices.push_back(at(float(column) / float(columns), float(row) / float(rows)));
        for (int row = 0; row < rows; ++row)
            for (int corner = row * (columns + 1), end = corner + columns; corner < end; ++corner)
                for (const int step : {0, 1, columns + 2, 0, columns + 2, columns + 1})
                    shape.indices.push_back(uint16_t(corner + step));
        return shape;
    }
    // `right` and `up` are the vectors from the center to the edges.
    static Shape Quad(const Vector3 &center, const Vector3 &right, const Vector3 &up, int divisions = 1) {
        return Grid(divisions, divisions, [&](float u, float v) {
            return ShapeVertex{.position = center + right * (2 * u - 1) + up * (1 - 2 * v),
                               .normal = up.Cross(right).Normalized(),
                               .uv = {u, v},
                               .tangent = right.Normalized()};
        });
    }
    // Faces down the z axis, towards a camera with the default rotation.
    static Shape Square(float half = 1) { return Quad({}, {half, 0, 0}, {0, half, 0}); }
    static Shape Box(const Vector3 &half) {
        const auto sized = [&](const Vector3 &v) { return Vector3{v.x * half.x, v.y * half.y, v.z * half.z}; };
        Shape box;
        for (const Vector3 normal : {Vector3{0, 0, -1}, {0, 0, 1}, {-1, 0, 0}, {1, 0, 0}, {0, -1, 0}, {0, 1, 0}}) {
            const Vector3 up = normal.y != 0 ? Vector3{0, 0, 1} : Vector3{0, 1, 0};
            box.Add(Quad(sized(normal), sized(normal.Cross(up)), sized(up)));
        }
        return box;
    }
    static Shape Ball(float radius, int columns = 24, int rows = 12) {
        return Grid(columns, rows, [&](float u, float v) {
            const float around = 2 * std::numbers::pi_v<float> * u, down = std::numbers::pi_v<float> * v;
            const Vector3 normal = {std::sin(down) * std::cos(around), std::cos(down),
                                    std::sin(down) * std::sin(around)};
            return ShapeVertex{.position = normal * radius,
                               .normal = normal,
                               .uv = {u, v},
                               .tangent = {-std::sin(around), 0, std::cos(around)}};
        });
    }

    Shape &Add(const Shape &other) {
        for (const uint16_t index : other.indices) indices.push_back(uint16_t(vertices.size() + index));
        vertices.insert(vertices.end(), other.vertices.begin(), other.vertices.end());
        return *this;
    }
    template <class Change>
    Shape With(Change change) const {
        Shape changed = *this;
        for (ShapeVertex &vertex : changed.vertices) change(vertex);
        return changed;
    }
    Shape Moved(const Vector3 &offset) const {
        return With([&](ShapeVertex &vertex) { vertex.position += offset; });
    }
    Shape Colored(uint32_t color) const {
        return With([&](ShapeVertex &vertex) { vertex.color = color; });
    }
    // Binds all vertices to one bone.
    Shape OnBone(uint8_t bone) const {
        return With([&](ShapeVertex &vertex) { vertex.bones[0] = bone; });
    }
    // Turns the faces around, to be seen from the other side.
    Shape InsideOut() const {
        Shape turned = With([](ShapeVertex &vertex) { vertex.normal = -vertex.normal; });
        for (size_t i = 0; i < indices.size(); i += 3) std::swap(turned.indices[i + 1], turned.indices[i + 2]);
        return turned;
    }
};

} // namespace kivo::tests
