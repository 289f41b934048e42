/*
 * Builds the bytes of a probe map in memory. Bytes writes the number of volumes and then each
 * volume in turn: its box, cell size and counts, then its cells and the colors of its probes.
 */
#pragma once

#include "engine/common/ByteWriter.h"
#include "engine/math3d/Vector.h"
#include "engine/world/lighting/FiniteHalf.h"

#include <array>
#include <vector>

namespace kivo::tests {

// Writes dynamicGiMap.bin.
struct GiMapFile {
    using Probe = std::array<math3d::Vector3, 6>; // from +x, -x, +y, -y, +z and -z

    struct Volume {
        math3d::Vector3 min;
        float cellSize = 1;
        std::array<uint32_t, 3> size = {1, 1, 1};
        // Written without a count of its own, so it needs size[0] * size[1] * size[2] entries.
        std::vector<uint32_t> cells = {0}; // x runs fastest, then y
        std::vector<Probe> probes;
    };

    std::vector<Volume> volumes;
    // The bytes don't record this choice, so a reader must know it already.
    bool hasFloats = false; // floats instead of halves

    static Probe AllRound(const math3d::Vector3 &color) { return {color, color, color, color, color, color}; }

    std::string Bytes() const {
        common::ByteWriter out;
        out.Write<uint32_t>(uint32_t(volumes.size()));
        for (const auto &[min, cellSize, size, cells, probes] : volumes) {
            // From a min of 0, a size of 4, 2, 1 and a cell size of 2 give a max of 8, 4, 2.
            const math3d::Vector3 max =
                min + math3d::Vector3{float(size[0]), float(size[1]), float(size[2])} * cellSize;
            for (const float number : {min.x, min.y, min.z, max.x, max.y, max.z, cellSize}) out.Write<float>(number);
            // The last count is of colors: two probes give 12.
            for (const uint32_t count : {size[0], size[1], size[2], uint32_t(6 * probes.size())})
                out.Write<uint32_t>(count);
            for (const uint32_t probe : cells) out.Write<uint32_t>(probe);
            for (const Probe &probe : probes)
                for (const math3d::Vector3 &color : probe)
                    for (const float channel : {color.x, color.y, color.z})
                        hasFloats ? void(out.Write<float>(channel))
                                  : void(out.Write<uint16_t>(world::FloatToFiniteHalf(channel)));
        }
        return out.Take();
    }
};

} // namespace kivo::tests
