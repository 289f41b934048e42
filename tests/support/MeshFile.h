/*
 * Turns shapes, bones and animations into the bytes of a mesh file. Bytes drives the private
 * writers, which append to one shared Writer, so the order of their calls is the layout of the
 * file. Animation and skeleton come first, then a vertex block with all sub-meshes joined, then
 * one block for each part, and last a table that locates the blocks. The version and the flags
 * decide which sections exist, and how wide some values are.
 */
#pragma once

#include "engine/common/ByteWriter.h"
#include "engine/math3d/Matrix.h"
#include "tests/support/Shapes.h"
#include "tests/support/XmlFile.h"

#include <algorithm>

namespace kivo::tests {

struct SubMesh {
    std::string name;
    Shape shape;
    uint32_t material = 0;
    // Each channel gets the same ShapeVertex::uv, so 2 writes the uvs twice.
    uint8_t uvChannels = 1;
    bool hasColors = false;
    XmlAttributes attributes; // of the element in the .gim file; they win over the builder's own
};

struct Bone {
    std::string name;
    uint8_t parent = 255;
    math3d::Matrix bind = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}}; // from bone space to mesh space

    // Returns a bone without rotation. The position goes into the last row, where the matrix keeps
    // its translation.
    static Bone At(std::string name, uint8_t parent, const math3d::Vector3 &position) {
        Bone bone = {std::move(name), parent};
        bone.bind.SetRow(3, position);
        return bone;
    }
};

// Writes the geometry file of a model (.mesh), for tests and for the sample's assets. ModelFile.h writes the model's
// other two files as well.
struct MeshFile {
    // A simplified shape, for collisions or for picking.
    struct Part {
        static constexpr uint32_t kCollision = 0, kPicking = 3;

        uint32_t usage = kCollision;
        Shape shape;
        bool hasColors = false, isSkinned = false;
    };

    std::vector<SubMesh> subMeshes;
    std::vector<Bone> bones; // if there are any, the mesh is skeletal
    std::vector<Part> parts;
    // From 0x50001 on, the file has a flag for tangents. Up to and including 0x50001, an animated
    // mesh without bones also has bounds for each key.
    uint32_t version = 0x50002;
    // Applies to the positions and uvs in the vertex block. Normals, tangents, later frames and
    // parts keep full floats.
    bool halfFloats = false;
    bool tangents = true; // in versions that support them

    // Vertex animation, with one frame for each time. Frames after the first contain all vertices, as changeFrame
    // leaves them.
    std::vector<float> keyTimes;
    // Called with frames from 1 on, since frame 0 is the shapes as they are. Each call starts from
    // the unchanged vertex, so changes don't add up over the frames.
    void (*changeFrame)(ShapeVertex &vertex, size_t frame) = [](ShapeVertex &, size_t) {};
    bool loopsFrames = true;
    // Tracks from TrackFile::WriteBody, one for each sub-mesh, with `trackKeys` keys each.
    std::vector<std::string> tracks;
    // Must match the keys inside `tracks`, because it sets the size of the bounds that older
    // versions have after them.
    uint16_t trackKeys = 0;

    // Older tools also wrote bounds for each bone, and for each animation of the model's animation files.
    bool boneBounds = false;
    uint32_t filesWithAnimationBounds = 0;

    std::string Bytes() const {
        Writer out;
        out.WriteText("RGIM");
        // The flag for halves is bit 24, above the version: 0x50002 becomes 0x1050002.
        out.Write<uint32_t>(version | uint32_t(halfFloats) << 24);
        out.Write<uint16_t>(!bones.empty());
        WriteAnimation(out);
        if (!bones.empty()) WriteSkeleton(out);
        // The table's offset is known only after all blocks are written, so a zero holds its place
        // until then.
        const size_t tableOffsetPlace = out.Size();
        out.Write<uint32_t>(0);

        std::vector<uint32_t> offsets = {uint32_t(out.Size())};
        WriteVertexBlock(out);
        for (const Part &part : parts) {
            offsets.push_back(uint32_t(out.Size()));
            WritePart(out, part);
        }

        out.Overwrite<uint32_t>(tableOffsetPlace, uint32_t(out.Size()));
        out.Write<uint16_t>(uint16_t(offsets.size()));
        for (const uint32_t offset : offsets) out.Write<uint32_t>(offset);
        out.Write<uint16_t>(uint16_t(offsets.size()));
        // Pairs each usage with the index of its block. Block 0 is the vertex block, so parts[0]
        // is block 1.
        for (uint32_t block = 0; block < offsets.size(); ++block) {
            out.Write<uint32_t>(block == 0 ? kRenderUsage : parts[block - 1].usage);
            out.Write<uint32_t>(block);
        }
        return out.Take();
    }

    // Returns all sub-meshes as one shape.
    Shape Joined() const {
        Shape all;
        for (const SubMesh &subMesh : subMeshes) all.Add(subMesh.shape);
        return all;
    }

private:
    using Writer = common::ByteWriter;
    using Vertices = std::vector<ShapeVertex>;
    static constexpr uint32_t kRenderUsage = 4, kBoundsSize = 28;

    // Writes one member of all vertices.
    template <class Value>
    static void WriteAll(Writer &out, const Vertices &vertices, Value ShapeVertex::*member, bool asHalves = false) {
        // The space is that of full floats even for halves, and zeros fill the rest. Ten positions
        // of 12 bytes take 120 bytes: 60 of halves, then 60 of zeros. Without halves nothing is
        // left to fill.
        const size_t end = out.Size() + vertices.size() * sizeof(Value);
        for (const ShapeVertex &vertex : vertices) {
            if (!asHalves) {
                out.WriteBytes(&(vertex.*member), sizeof(Value));
                continue;
            }
            // Views the member as an array of floats, so `asHalves` is only for members that
            // consist of floats.
            for (const float value : std::bit_cast<std::array<float, sizeof(Value) / 4>>(vertex.*member))
                out.Write<uint16_t>(std::bit_cast<uint16_t>(__extension__ static_cast<_Float16>(value)));
        }
        out.WriteZeros(end - out.Size());
    }
    static void WriteIndices(Writer &out, const Shape &shape) {
        for (const uint16_t index : shape.indices) out.Write<uint16_t>(index);
    }
    static void WriteSkin(Writer &out, const Vertices &vertices) {
        WriteAll(out, vertices, &ShapeVertex::bones);
        WriteAll(out, vertices, &ShapeVertex::weights);
    }

    void WriteAnimation(Writer &out) const {
        out.Write<uint8_t>(!keyTimes.empty());
        if (!keyTimes.empty()) {
            out.Write<uint8_t>(loopsFrames);
            out.Write<uint16_t>(uint16_t(keyTimes.size()));
            for (const float time : keyTimes) out.Write<float>(time);
        }
        out.Write<uint8_t>(!tracks.empty());
        if (!tracks.empty()) out.Write<uint32_t>(0x10001);
        for (const std::string &track : tracks) out.WriteText(track);
        // Each key has bounds for each sub-mesh and one more. Three keys and two sub-meshes give 3
        // * 3 * 28 = 252 bytes. Tracks take precedence over key times, and without either the size
        // is 0.
        if (bones.empty() && version <= 0x50001)
            out.WriteZeros((tracks.empty() ? keyTimes.size() : trackKeys) * (subMeshes.size() + 1) * kBoundsSize);
    }

    void WriteSkeleton(Writer &out) const {
        out.Write<uint16_t>(uint16_t(bones.size()));
        for (const Bone &bone : bones) out.Write<uint8_t>(bone.parent);
        // A name takes exactly 32 bytes: a shorter one is padded with zeros, a longer one is cut.
        // At 32 characters or more, no zero ends it.
        for (const Bone &bone : bones) out.WriteText((bone.name + std::string(32, '\0')).substr(0, 32));
        out.Write<uint8_t>(boneBounds);
        if (boneBounds) out.WriteZeros(bones.size() * kBoundsSize);
        for (const Bone &bone : bones) out.WriteBytes(bone.bind.m, sizeof bone.bind.m);

        // Tells only whether there are such bounds. The number of files isn't written, so a reader
        // must get it from elsewhere.
        out.Write<uint8_t>(filesWithAnimationBounds > 0);
        for (uint32_t file = 0; file < filesWithAnimationBounds; ++file) {
            for (const int word : {0, 0, 1, 2}) out.Write<uint16_t>(uint16_t(word)); // one animation with two keys
            out.WriteZeros(2 * kBoundsSize);
        }
    }

    void WriteVertexBlock(Writer &out) const {
        // These headers let a reader split the joined arrays below into sub-meshes again, so both
        // must follow the order of `subMeshes`.
        for (const SubMesh &subMesh : subMeshes) {
            out.Write<uint32_t>(uint32_t(subMesh.shape.vertices.size()));
            out.Write<uint32_t>(uint32_t(subMesh.shape.indices.size() / 3));
            out.Write<uint8_t>(subMesh.uvChannels);
            out.Write<uint8_t>(subMesh.hasColors);
        }
        const Shape all = Joined();
        out.Write<uint16_t>(1);
        out.Write<uint32_t>(uint32_t(all.vertices.size()));
        out.Write<uint32_t>(uint32_t(all.indices.size() / 3));
        WriteAll(out, all.vertices, &ShapeVertex::position, halfFloats);
        WriteAll(out, all.vertices, &ShapeVertex::normal);
        // The flag is written even if it is false, because a reader of these versions expects it
        // before the indices.
        if (version >= 0x50001) out.Write<uint16_t>(tangents);
        if (version >= 0x50001 && tangents) WriteAll(out, all.vertices, &ShapeVertex::tangent);
        WriteIndices(out, all);
        // Uvs and colors can't come from the joined shape, because each sub-mesh has its own
        // number of channels and may lack colors.
        for (const SubMesh &subMesh : subMeshes)
            for (int channel = 0; channel < subMesh.uvChannels; ++channel)
                WriteAll(out, subMesh.shape.vertices, &ShapeVertex::uv, halfFloats);
        for (const SubMesh &subMesh : subMeshes)
            if (subMesh.hasColors) WriteAll(out, subMesh.shape.vertices, &ShapeVertex::color);
        for (size_t frame = 1; frame < keyTimes.size(); ++frame) {
            const Shape changed = all.With([&](ShapeVertex &vertex) { changeFrame(vertex, frame); });
            WriteAll(out, changed.vertices, &ShapeVertex::position);
            WriteAll(out, changed.vertices, &ShapeVertex::normal);
        }
        // The skin comes after the later frames, at the very end of the block.
        if (!bones.empty()) WriteSkin(out, all.vertices);
    }

    static void WritePart(Writer &out, const Part &part) {
        const Vertices &vertices = part.shape.vertices;
        out.Write<uint32_t>(uint32_t(vertices.size()));
        WriteAll(out, vertices, &ShapeVertex::position);
        // Counts indices here, not triangles as in the vertex block: a box of 12 triangles gives
        // 36.
        out.Write<uint32_t>(uint32_t(part.shape.indices.size()));
        WriteIndices(out, part.shape);
        // The count is written even without colors, and 0 tells a reader that none follow.
        out.Write<uint32_t>(part.hasColors ? uint32_t(vertices.size()) : 0);
        if (part.hasColors) WriteAll(out, vertices, &ShapeVertex::color);
        out.Write<uint8_t>(part.isSkinned);
        if (part.isSkinned) WriteSkin(out, vertices);
    }
};

} // namespace kivo::tests
