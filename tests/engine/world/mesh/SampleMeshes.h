/*
 * Provides a sample mesh and the matching reader context for the tests and the fuzz target of the
 * mesh format. Expected values elsewhere depend on the exact numbers here, so a change to a shape,
 * a bone or a track has to be carried over to them.
 */
#pragma once

#include "engine/world/mesh/MeshFile.h"
#include "tests/support/ModelFile.h"
#include "tests/support/TrackFile.h"

namespace kivo::tests {

// The view does not own the bytes, so the string must outlive it.
inline std::span<const uint8_t> AsBytes(const std::string &text) {
    return {reinterpret_cast<const uint8_t *>(text.data()), text.size()};
}

// A mesh with two sub-meshes, and with all sections that the format supports.
inline MeshFile RichMesh(bool isSkeletal, uint32_t version = 0x50002) {
    MeshFile mesh = {.subMeshes = {{"left", Shape::Square().Moved({-2, 0, 0.5f}).Colored(0x80112233), 0, 2, true},
                                   {"right", Shape::Square().Moved({2, 0, 0}).OnBone(1)}},
                     .parts = {{MeshFile::Part::kCollision, Shape::Box({3, 1, 1}).Colored(0xFF445566), true},
                               {MeshFile::Part::kPicking, Shape::Square(3).OnBone(1), false, true}},
                     .version = version,
                     .keyTimes = {0, 100, 300},
                     .changeFrame = [](ShapeVertex &vertex, size_t frame) { vertex.position.y += float(frame); },
                     .trackKeys = 2,
                     .boneBounds = true,
                     .filesWithAnimationBounds = 1};
    // The child comes before its parent: "Arm" has the parent index 1, and 255 marks "ROOT" as
    // having none.
    if (isSkeletal) mesh.bones = {Bone::At("Arm", 1, {1, 2, 3}), Bone::At("ROOT", 255, {0, 1, 0})};
    for (const float x : {5.f, 6.f}) {
        common::ByteWriter body;
        TrackFile{.times = {0, 500}, .segments = {{.positions = {{0, 0, 0}, {x, 0, 0}}}}}.WriteBody(body);
        mesh.tracks.push_back(body.Take());
    }
    return mesh;
}
// Has to agree with RichMesh, which has two sub-meshes and animation bounds for one file.
inline constexpr world::MeshFile::Context kRichContext = {.subMeshCount = 2, .animationFileCount = 1};

} // namespace kivo::tests
