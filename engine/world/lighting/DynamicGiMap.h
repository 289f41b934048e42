#pragma once

#include "engine/math3d/BoxMaking.h"

#include <array>
#include <span>
#include <vector>

namespace kivo::common {
class ByteReader;
}

namespace kivo::world {

// Baked light for objects that move through a scene. Consists of boxes with cubic cells, each of which refers to a
// probe. docs/lighting.md describes the file format.
class DynamicGiMap {
public:
    // The light that comes from +x, -x, +y, -y, +z and -z.
    using Cube = std::array<math3d::Vector3, 6>;
    enum class Colors { Halves, Floats };

    // If the data is invalid, logs that and keeps the old map.
    bool Load(std::span<const uint8_t> bytes, Colors colors = Colors::Halves);
    // Sets the light outside of all volumes.
    void SetDefaultRadiance(const Cube &radiance) { defaultRadiance_ = radiance; }

    void MoveWithScene(const math3d::Vector3 &offset) {
        for (Volume &volume : volumes_) volume.bounds = Moved(volume.bounds, offset);
    }

    // Average of the cells in the center of the box, from the first volume that it intersects. Hot path.
    Cube Sample(const AABB &box) const;

private:
    struct Volume {
        AABB bounds;
        float cellSize;
        std::array<uint32_t, 3> size;
        std::vector<uint32_t> probes; // probe index of each cell; x varies fastest, then y
        std::vector<uint16_t> colors; // 18 halves for each probe

        bool Read(common::ByteReader &in, Colors format);
        Cube GetCell(uint32_t x, uint32_t y, uint32_t z) const;
        Cube Sample(const AABB &query) const;
    };

    std::vector<Volume> volumes_;
    Cube defaultRadiance_;
};

} // namespace kivo::world
