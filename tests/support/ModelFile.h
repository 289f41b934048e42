#pragma once

#include "tests/support/MaterialGroupFile.h"
#include "tests/support/MeshFile.h"
#include "tests/support/PhysicsElement.h"

#include <filesystem>
#include <fstream>

namespace kivo::tests {

// Writes the three files of a model (.gim, .mesh, .mtg), for tests and for the sample's assets:
//
//     ModelFile::Of(Shape::Box({1, 1, 1}), {.values = {{"Tex0", "crate.png"}}}).Save(folder / "crate");
struct ModelFile {
    MeshFile mesh;
    MaterialGroupFile materials;
    XmlAttributes attributes;            // of the root element in the .gim file; they win over the builder's own
    std::vector<BinaryXmlNode> sections; // more children of the root: "Sockets", "LogicProperties"
    PhysicsElement physics;              // written unless empty
    bool isBinary = false;

    // Returns a model with one sub-mesh and one material.
    static ModelFile Of(Shape shape, MaterialFile material = {}, std::string name = "body") {
        return ModelFile().Add(std::move(shape), std::move(material), std::move(name));
    }
    // Adds a sub-mesh with its own material.
    ModelFile &Add(Shape shape, MaterialFile material, std::string name) {
        mesh.subMeshes.push_back({std::move(name), std::move(shape), uint32_t(materials.materials.size())});
        materials.materials.push_back({std::move(material)});
        return *this;
    }

    BinaryXmlNode ToNode() const {
        BinaryXmlNode root{"Kivo", attributes, {}, {{"SubMesh"}}};
        const auto [center, half] = Measure(mesh.Joined());
        root.attributes.emplace("BoundingInfo", '(' + ToXmlText(center) + "),(" + ToXmlText(half) + ")," +
                                                    ToXmlText(std::hypot(half[0], half[1], half[2])));
        for (const SubMesh &subMesh : mesh.subMeshes) {
            std::vector<BinaryXmlNode> &list = root.children[0].children;
            XmlAttributes &own = list.emplace_back("Sub" + std::to_string(list.size()), subMesh.attributes).attributes;
            const auto [ownCenter, ownHalf] = Measure(subMesh.shape);
            own.insert({{"Name", subMesh.name},
                        {"MtlIdx", subMesh.material},
                        {"BoundingCenter", ownCenter},
                        {"BoundingHalf", ownHalf}});
        }
        // The engine logs a warning if a mesh with bones lacks this element, even if it has no animations.
        if (!mesh.bones.empty() && !std::ranges::count(sections, "GisFiles", &BinaryXmlNode::name))
            root.children.push_back({"GisFiles"});
        root.children.insert(root.children.end(), sections.begin(), sections.end());
        if (!physics.IsEmpty()) root.children.push_back(physics.ToNode());
        return root;
    }
    std::string Description() const { return isBinary ? EncodeBinaryXml(ToNode()) : EncodeTextXml(ToNode()); }

    // Returns the files' contents by extension.
    std::map<std::string, std::string> Files() const {
        return {{".gim", Description()},
                {".mesh", mesh.Bytes()},
                {".mtg", isBinary ? materials.Binary() : materials.Text()}};
    }
    // The path has no extension. Creates missing folders.
    void Save(const std::filesystem::path &stem) const {
        std::filesystem::create_directories(stem.parent_path());
        for (const auto &[extension, bytes] : Files())
            if (!(std::ofstream(stem.string() + extension, std::ios::binary) << bytes << std::flush))
                throw std::runtime_error("Cannot write " + stem.string() + extension);
    }

private:
    // Returns the center and the half extents.
    static std::pair<std::vector<float>, std::vector<float>> Measure(const Shape &shape) {
        using math3d::Vector3;
        std::vector<float> center, half;
        for (const auto axis : {&Vector3::x, &Vector3::y, &Vector3::z}) {
            float low = shape.vertices.empty() ? 0 : shape.vertices[0].position.*axis, high = low;
            for (const ShapeVertex &vertex : shape.vertices)
                low = std::min(low, vertex.position.*axis), high = std::max(high, vertex.position.*axis);
            center.push_back((low + high) / 2);
            half.push_back((high - low) / 2);
        }
        return {center, half};
    }
};

} // namespace kivo::tests
