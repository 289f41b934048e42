#include "samples/assets/Forms.h"

namespace kivo::samples {

Shape Dyed(const Shape &shape, Dye dye) {
    const auto [low, high] = std::ranges::minmax(shape.vertices, {}, [](auto &vertex) { return vertex.position.y; });
    return shape.With([dye, low = low.position.y, high = high.position.y](ShapeVertex &vertex) {
        vertex.uv = {(float(dye) + 0.5f) / float(kDyes), (high - vertex.position.y) / std::max(high - low, 0.001f)};
    });
}

tests::ModelFile Painted(const Shape &shape) {
    return tests::ModelFile::Of(shape, {.values = {{"Tex0", "camp/dyes.dds"}}, .mode = 1});
}

tests::ModelFile Solid(tests::ModelFile model, const Shape &shape) {
    model.mesh.parts = {{.shape = shape}};
    return model;
}

Shape Revolved(const std::vector<Vector2> &outline, int columns) {
    const int rows = int(outline.size()) - 1;
    return Shape::Grid(columns, rows, [&](float u, float v) {
        const int row = int(std::lround(v * float(rows)));
        const Vector2 displacement = outline[size_t(std::min(row + 1, rows))] - outline[size_t(std::max(row - 1, 0))];
        const Vector3 out = {std::cos(kTurn * u), 0, std::sin(kTurn * u)};
        const auto [radius, height] = std::pair(outline[size_t(row)].x, outline[size_t(row)].y);
        return ShapeVertex{.position = out * radius + Vector3{0, height, 0},
                           .normal = (out * -displacement.y + Vector3{0, displacement.x, 0}).Normalized()};
    });
}

Shape Rod(const Vector3 &from, const Vector3 &to, float fromRadius, float toRadius, int columns) {
    const float length = (to - from).Length();
    std::vector<Vector2> outline;
    for (const auto &[radius, height, first] : {std::tuple{toRadius, length, 0}, {fromRadius, 0.f, 2}})
        for (int step = first; step < first + 3; ++step) {
            const float angle = kTurn / 4 * (1 - float(step) / 2);
            outline.push_back({radius * std::cos(angle), height + radius * std::sin(angle)});
        }
    const Vector3 up = (to - from) / length;
    const Vector3 side = up.Cross(std::abs(up.y) > 0.9f ? Vector3{0, 0, 1} : Vector3{0, 1, 0}).Normalized();
    const Vector3 ahead = side.Cross(up);
    const auto turn = [&](const Vector3 &v) { return side * v.x + up * v.y + ahead * v.z; };
    return Revolved(outline, columns).With([&](ShapeVertex &vertex) {
        vertex.position = from + turn(vertex.position);
        vertex.normal = turn(vertex.normal);
    });
}

Shape Egg(const Vector3 &half, int columns, int rows) {
    return Shape::Ball(1, columns, rows).With([&](ShapeVertex &vertex) {
        const Vector3 at = vertex.position;
        vertex.position = {at.x * half.x, at.y * half.y, at.z * half.z};
        vertex.normal = Vector3{at.x / half.x, at.y / half.y, at.z / half.z}.Normalized();
    });
}

} // namespace kivo::samples
