#pragma once

#include "engine/common/ByteWriter.h"
#include "engine/math3d/Quaternion.h"
#include "engine/world/track/KeyPacking.h"

#include <vector>

namespace kivo::tests {

// Writes the keys of a bone or a segment, in the format that track files, meshes, and animation files share. A channel
// is animated if it has more than one value.
struct KeyBlock {
    std::vector<math3d::Vector3> positions = {{0, 0, 0}};
    std::vector<math3d::Quaternion> rotations = {{0, 0, 0, 1}}; // if eulerOrder is set, x, y, and z are angles
    std::vector<math3d::Vector3> scales = {{1, 1, 1}};
    uint8_t eulerOrder = 0;

    // packFlags: bits of world::PackFlag.
    void Write(common::ByteWriter &out, uint32_t packFlags = 0) const {
        using world::PackFlag;
        const auto write = [&](std::initializer_list<float> numbers, bool asHalves) {
            for (float number : numbers)
                asHalves ? out.Write<uint16_t>(world::FloatToHalf(number)) : out.Write<float>(number);
        };
        for (size_t count : {positions.size(), rotations.size(), scales.size()}) out.Write<uint8_t>(count > 1);
        out.Write<uint8_t>(eulerOrder);
        for (const math3d::Vector3 &p : positions) write({p.x, p.y, p.z}, false);
        for (const math3d::Quaternion &q : rotations) {
            if (eulerOrder)
                write({q.x, q.y, q.z}, packFlags & PackFlag::kHalfRotations);
            else if (packFlags & PackFlag::kPackedQuaternions)
                out.Write<uint32_t>(world::PackQuaternion(q));
            else
                write({q.x, q.y, q.z, q.w}, packFlags & PackFlag::kHalfRotations);
        }
        for (const math3d::Vector3 &s : scales) write({s.x, s.y, s.z}, packFlags & PackFlag::kHalfScales);
    }
    std::string Bytes(uint32_t packFlags = 0) const {
        common::ByteWriter out;
        Write(out, packFlags);
        return out.Take();
    }
};

// Writes track files, for tests and for the sample's assets:
//
//     TrackFile{.times = {0, 1000}, .segments = {{.positions = {{0, 0, 0}, {10, 0, 0}}}}}.Bytes()
struct TrackFile {
    uint32_t version = 0x10001;
    uint16_t type = 256;
    std::string name;
    bool loop = true;
    uint8_t playMode = 0; // 1: back and forth
    bool facesForward = false;
    bool keepsUp = true;
    uint16_t accumulate = 0;
    std::vector<float> times; // milliseconds
    std::vector<KeyBlock> segments;

    // Writes the part that meshes and animation files embed.
    void WriteBody(common::ByteWriter &out) const {
        out.WriteText((name + std::string(32, '\0')).substr(0, 32));
        for (int setting : {int(loop), int(playMode), int(facesForward), int(keepsUp)})
            out.Write<uint8_t>(uint8_t(setting));
        out.Write<uint16_t>(accumulate);
        out.Write<uint16_t>(uint16_t(times.size()));
        for (float time : times) out.Write<float>(time);
        out.Write<uint16_t>(uint16_t(segments.size()));
        for (const KeyBlock &segment : segments) segment.Write(out);
    }
    std::string Bytes() const {
        common::ByteWriter out;
        out.WriteText("KTRK");
        out.Write<uint32_t>(version);
        out.Write<uint16_t>(type);
        WriteBody(out);
        return out.Take();
    }
};

} // namespace kivo::tests
