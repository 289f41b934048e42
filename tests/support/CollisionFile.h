#pragma once

#include "engine/common/ByteWriter.h"
#include "engine/math3d/Matrix.h"
#include "tests/support/Shapes.h"

#include <algorithm>
#include <numeric>
#include <optional>

namespace kivo::tests {

// Writes a collision file like the scene editor, but without the engine's code or Bullet's:
//
//     CollisionFile{{{.shape = Shape::Box({1, 1, 1}), .position = {0, 5, 0}}}}.Bytes()
struct CollisionFile {
    using Vector3 = math3d::Vector3;

    // A node of the bounding volume hierarchy. A leaf stores its triangle, any other node the negated size of its
    // branch.
    struct Node {
        std::array<uint16_t, 3> min, max;
        int32_t index;
    };

    struct Mesh {
        Shape shape; // in world space; a triangle gets the color of its first vertex
        std::optional<Vector3> position;
        std::optional<math3d::Matrix3> rotation;
        bool hasHierarchy = true;
        void (*damage)(std::vector<Node> &nodes) = [](std::vector<Node> &) {};
    };

    std::vector<Mesh> meshes;

    std::string Bytes() const {
        Writer out;
        for (const Mesh &mesh : meshes) {
            const std::string record = GetRecord(mesh);
            Write<uint32_t>(out, {1, uint32_t(record.size() + 4), mesh.hasHierarchy ? 3u : 1u});
            out.WriteText(record);
            if (mesh.rotation) {
                out.Write<uint32_t>(4);
                for (const auto &row : mesh.rotation->m) Write<float>(out, {row[0], row[1], row[2], 0});
                Write<float>(out, {0, 0, 0, 1});
            }
            if (mesh.position) {
                out.Write<uint32_t>(3);
                Write<float>(out, {mesh.position->x, mesh.position->y, mesh.position->z});
            }
        }
        return out.Take();
    }

private:
    using Writer = common::ByteWriter;
    using Point = std::array<float, 3>;

    template <class T>
    static void Write(Writer &out, std::initializer_list<T> numbers) {
        for (const T number : numbers) out.Write<T>(number);
    }

    // Files store the negated z, and the opposite winding order.
    static Point GetPoint(const ShapeVertex &vertex) {
        return {vertex.position.x, vertex.position.y, -vertex.position.z};
    }

    static std::string GetRecord(const Mesh &mesh) {
        const auto &[vertices, indices] = mesh.shape;
        Writer out;
        out.Write<uint32_t>(uint32_t(vertices.size()));
        for (const ShapeVertex &vertex : vertices)
            for (const float value : GetPoint(vertex)) out.Write<float>(value);
        out.Write<uint32_t>(uint32_t(indices.size() / 3));
        for (size_t i = 0; i < indices.size(); i += 3)
            out.Write<uint32_t>(vertices[indices[i] % vertices.size()].color);
        out.Write<uint32_t>(uint32_t(indices.size()));
        for (size_t i = 0; i < indices.size(); i += 3)
            Write<int32_t>(out, {indices[i + 2], indices[i + 1], indices[i]});
        if (mesh.hasHierarchy) WriteHierarchy(out, mesh);
        return out.Take();
    }

    // Splits the leaves in the middle, without sorting them.
    static void AddBranch(std::span<const Node> leaves, std::vector<Node> &nodes) {
        Node root = leaves[0];
        for (const Node &leaf : leaves)
            for (int axis = 0; axis < 3; ++axis) {
                root.min[axis] = std::min(root.min[axis], leaf.min[axis]);
                root.max[axis] = std::max(root.max[axis], leaf.max[axis]);
            }
        if (leaves.size() > 1) root.index = 1 - 2 * int32_t(leaves.size());
        nodes.push_back(root);
        if (leaves.size() == 1) return;
        AddBranch(leaves.first(leaves.size() / 2), nodes);
        AddBranch(leaves.subspan(leaves.size() / 2), nodes);
    }

    static void WriteHierarchy(Writer &out, const Mesh &mesh) {
        const auto &[vertices, indices] = mesh.shape;
        float reach = 1;
        for (const ShapeVertex &vertex : vertices) reach = std::max(reach, vertex.position.Length() + 1);
        const float quantization = 65533 / (2 * reach);
        std::vector<Node> leaves, nodes;
        for (size_t i = 0; i < indices.size(); ++i) {
            if (i % 3 == 0) leaves.push_back({{65535, 65535, 65535}, {}, int32_t(i / 3)});
            for (int axis = 0; axis < 3; ++axis) {
                const auto step = uint16_t((GetPoint(vertices[indices[i]])[axis] + reach) * quantization);
                leaves.back().min[axis] = std::min<uint16_t>(leaves.back().min[axis], step & 0xFFFE);
                leaves.back().max[axis] = std::max<uint16_t>(leaves.back().max[axis], (step + 1) | 1);
            }
        }
        AddBranch(leaves, nodes);
        mesh.damage(nodes);

        const auto count = uint32_t(nodes.size());
        const auto beginChunk = [&](const char *code, uint32_t size, uint32_t elements) {
            out.WriteText(code);
            Write<uint32_t>(out, {size * elements, 0x1234, 0, elements});
        };
        out.WriteText("BULLETf_v284");
        beginChunk("QBVH", 84, 1);
        for (const float value : {-reach, reach, quantization}) Write<float>(out, {value, value, value, 0});
        Write<uint32_t>(out, {count, 1, 0, count, 0, 0x1234, 0, 0, 0});
        beginChunk("ARAY", 16, count);
        for (const auto &[min, max, index] : nodes) {
            Write<uint16_t>(out, {min[0], min[1], min[2], max[0], max[1], max[2]});
            out.Write<int32_t>(index);
        }
        beginChunk("DNA1", 8, 1);
        out.WriteText("SDNANAME");
    }
};

} // namespace kivo::tests
